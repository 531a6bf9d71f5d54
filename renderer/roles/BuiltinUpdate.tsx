/*
 * Shows what a newer version of a Bot's role brings and takes the person's answer. The hook holds
 * the preview, the busy state and the outcome; this component keeps only whether the details are
 * open. A current preview can offer to restore, an available one opens to the lists of changes
 * with the buttons to adopt or keep. Each answer goes back to the hook together with the preview
 * it was given for.
 */
import { useState } from 'react'

import type { BuiltinChange } from '#contract/builtin/update.ts'

import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { useT } from '../kit/texts.ts'
import styles from './BuiltinUpdate.module.css'
import { changeLine } from './changeLine.ts'
import { useBuiltinUpdate } from './useBuiltinUpdate.ts'

/** A newer version of the Bot's role: what of it is in place already, and what waits for the person. */
export function BuiltinUpdate({ botId }: { botId: string }) {
  const t = useT()
  const { preview, busy, outcome, adopt, keep, restore } = useBuiltinUpdate(botId)
  const [isOpen, setIsOpen] = useState(false)
  // Without a preview the section still appears as long as there is an outcome, so the result of a
  // press can be read after the preview is gone.
  if (!preview && !outcome) return null
  // A failure is announced as an alert, anything else as a status. The count only matters to texts
  // that mention a number.
  const status = outcome && (
    <SettingsLine tone={outcome.failed ? 'danger' : 'ok'} role={outcome.failed ? 'alert' : 'status'}>{t(outcome.key, { count: outcome.count })}</SettingsLine>
  )
  if (!preview) return <SettingsSection title={t('builtin.update.title')}>{status}</SettingsSection>
  const { name, fromVersion, toVersion, dismissed, changes, kept } = preview
  const versions = { name, from: fromVersion, to: toVersion }
  // The details close only when the answer went through; after a failure they stay open, so that
  // the person can try again.
  const answer = async (ask: Promise<boolean>): Promise<void> => {
    if (await ask) setIsOpen(false)
  }
  return (
    <SettingsSection title={t('builtin.update.title')}>
      {preview.state === 'current' ? (
        <SettingsRow label={t('builtin.update.autoDone', versions)}>
          {preview.restorable && <Button variant="secondary" loading={busy} onClick={() => void restore()}>{t('builtin.update.restore')}</Button>}
        </SettingsRow>
      ) : (
        <SettingsRow label={t(dismissed && !isOpen ? 'builtin.update.dismissed' : 'builtin.update.available', versions)}>
          <Button variant="secondary" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>{t(isOpen ? 'builtin.update.hide' : 'builtin.update.view')}</Button>
        </SettingsRow>
      )}
      {preview.state === 'available' && isOpen && (
        <div className={styles['lines']}>
          {changes.length > 0 ? <Lines title={t('builtin.update.changes')} changes={changes} /> : <p>{t('builtin.update.nothing')}</p>}
          {kept.length > 0 && <Lines title={t('builtin.update.kept')} changes={kept} />}
          <p>{t('builtin.update.fixedBot')}</p>
          <div className={styles['answers']}>
            <Button loading={busy} onClick={() => void answer(adopt(preview))}>{t('builtin.update.adopt')}</Button>
            {!dismissed && <Button variant="secondary" disabled={busy} onClick={() => void answer(keep(preview))}>{t('builtin.update.keep')}</Button>}
          </div>
        </div>
      )}
      {status}
    </SettingsSection>
  )
}

/**
 * The key joins item and category, so one list may hold each such pair only once. A change without
 * a category gets 'undefined' as its second half, which is still unique while there is just one of
 * that item.
 */
function Lines({ title, changes }: { title: string; changes: readonly BuiltinChange[] }) {
  const t = useT()
  return (
    <section>
      <h4>{title}</h4>
      <ul>{changes.map((change) => <li key={`${change.item} ${change.category}`}>{changeLine(change, t)}</li>)}</ul>
    </section>
  )
}
