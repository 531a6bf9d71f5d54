/*
 * Lets the person compare the norms of a Bot's role with the Bot's own and take them over. The
 * catalog supplies the role's text and the Bot its current one; pressing the button freezes both
 * as a snapshot. From then on the snapshot is what is shown and handed to adopt, while the live
 * values only serve to tell whether it has gone stale.
 */
import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { useSettings } from '../base/settings.ts'
import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { useT } from '../kit/texts.ts'
import styles from './BuiltinNorms.module.css'
import { useBuiltinCatalog } from './useBuiltinCatalog.ts'

export interface BuiltinNormsProps {
  bot: Bot
  /** Takes the second text only while the first one is stored; false when it was not kept. */
  adopt: (expected: string, norms: string) => Promise<boolean>
}

/** The working norms of the Bot's role beside those that the Bot has by now. Whoever shows another Bot begins anew. */
export function BuiltinNorms({ bot, adopt }: BuiltinNormsProps) {
  const t = useT()
  const { language } = useSettings()
  // Hooks have to run before the early returns below, so a Bot without a role still calls this
  // one, but with false, which keeps the catalog from being read.
  const { catalog, error, reload } = useBuiltinCatalog(bot.role != null)
  // Undefined while only the button or the short note is shown; set while the comparison is open.
  const [compared, setCompared] = useState<{ current: string; next: string; version: number }>()
  const [busy, setBusy] = useState(false)
  const [failed, setFailed] = useState(false)
  if (!bot.role) return null
  if (error) {
    return (
      <SettingsLine tone="danger" role="alert" action={<Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>}>
        {t('builtin.role.loadFailed')}
      </SettingsLine>
    )
  }
  // Undefined while the catalog is still being read, or when it doesn't list the Bot's role; in
  // both cases nothing is shown.
  const role = catalog?.roles.find(({ id }) => id === bot.role?.id)
  // A version that the Bot has yet to follow is offered with all that belongs to it.
  if (!role || role.version > bot.role.version || catalog?.language !== language) return null
  // Missing norms count as an empty text, for the comparison as well as for what adopt expects to
  // find stored.
  const current = bot.norms ?? ''
  if (!compared) {
    if (current === role.norms) return <p className={styles['note']}>{t('builtin.profile.normsCurrent', { name: role.name })}</p>
    return (
      <Button variant="ghost" className={styles['compare']} onClick={() => setCompared({ current, next: role.norms, version: role.version })}>
        {t('builtin.profile.compareNorms')}
      </Button>
    )
  }
  // Any change to the Bot's norms, the role's text or its version since opening blocks adoption.
  // With version 3 opened and version 4 now in the catalog, the person has to close and compare
  // again.
  const isStale = compared.current !== current || compared.next !== role.norms || compared.version !== role.version
  const close = (): void => {
    setCompared(undefined)
    setFailed(false)
  }
  const take = async (): Promise<void> => {
    if (busy) return
    setBusy(true)
    // Passing the snapshot rather than the live values means that only the text the person has
    // read can be stored. On false the comparison stays open with the problem shown.
    const isKept = await adopt(compared.current, compared.next)
    setBusy(false)
    if (isKept) close()
    else setFailed(true)
  }
  return (
    <section aria-label={t('builtin.profile.compareNorms')} className={styles['comparison']}>
      <h4>{t('builtin.profile.newNorms', { version: compared.version })}</h4>
      <pre>{compared.next}</pre>
      <p className={styles['note']}>{t('builtin.profile.normsReplaceHint')}</p>
      {isStale && <p role="status" className={styles['note']}>{t('builtin.profile.normsChanged')}</p>}
      {failed && <p role="alert" className={styles['problem']}>{t('builtin.profile.normsSaveFailed')}</p>}
      <div className={styles['answers']}>
        <Button loading={busy} disabled={isStale} onClick={() => void take()}>{t('builtin.profile.adoptNorms')}</Button>
        <Button variant="secondary" disabled={busy} onClick={close}>{t('builtin.profile.keepNorms')}</Button>
      </div>
    </section>
  )
}
