import { useState } from 'react'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { Icon, isIconName } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import { builtinError } from '../roles/builtinError.ts'
import { RoleAvatar } from '../roles/RoleAvatar.tsx'
import { useBuiltinCatalog } from '../roles/useBuiltinCatalog.ts'
import styles from './BotsStep.module.css'
import { SetupStep } from './SetupStep.tsx'

const CREATE_MS = 180_000

/** Whoever says what they do gets Bots that help with it, and may leave out some of them. */
export function BotsStep({ onDone, ...way }: { onBack?: () => void; onDone: () => void }) {
  const t = useT()
  const { peer } = useRpc()
  const { catalog, error: isUnreadable, reload } = useBuiltinCatalog()
  const { busy, error, run } = useAction()
  const [chosen, setChosen] = useState<string>()
  const [leftOut, setLeftOut] = useState<readonly string[]>([])
  const profession = catalog?.professions.find(({ id }) => id === chosen)
  const offered = profession?.roles.flatMap((id) => catalog?.roles.find((role) => role.id === id) ?? []) ?? []
  const roles = offered.map(({ id }) => id).filter((id) => !leftOut.includes(id))

  const create = async (): Promise<void> => {
    // Bots that an earlier try made are taken as they are, so trying again makes no second ones.
    const selection = { roles, reuseExisting: true, source: 'profession' } as const
    const made = await run(() => requirePeer(peer).call('builtin.create', selection, { timeoutMs: CREATE_MS }), builtinError)
    if (made) onDone()
  }
  return (
    <SetupStep title={t('welcome.bots.title')} subtitle={t('welcome.bots.subtitle')} {...way} onSubmit={create}>
      {isUnreadable && (
        <p role="alert" className={styles['problem']}>
          {t('builtin.role.loadFailed')} <Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>
        </p>
      )}
      {(catalog || !isUnreadable) && (
        <fieldset className={styles['professions']} disabled={busy}>
          <legend className={styles['hidden']}>{t('welcome.bots.title')}</legend>
          {catalog?.professions.map(({ id, name, icon }) => (
            <label key={id}>
              <input
                type="radio"
                name="profession"
                checked={id === chosen}
                onChange={() => {
                  setChosen(id)
                  setLeftOut([])
                }}
              />
              <Icon name={isIconName(icon) ? icon : 'briefcase'} size={18} />
              <span>{name}</span>
            </label>
          ))}
        </fieldset>
      )}
      {offered.length > 0 && (
        <fieldset className={styles['bots']} disabled={busy}>
          <legend>{t('welcome.bots.yours')}</legend>
          {offered.map((role) => (
            <label key={role.id}>
              <RoleAvatar role={role} size={36} />
              <span>
                <b>{role.defaultBotName}</b>
                <small>{role.summary}</small>
              </span>
              <input
                type="checkbox"
                checked={!leftOut.includes(role.id)}
                onChange={({ target }) => setLeftOut(target.checked ? leftOut.filter((id) => id !== role.id) : [...leftOut, role.id])}
              />
              <Icon name="check" size={18} />
            </label>
          ))}
        </fieldset>
      )}
      {error && <p role="alert" className={styles['problem']}>{t(error)}</p>}
      <div className={styles['actions']}>
        <Button type="submit" loading={busy} disabled={roles.length === 0}>{t('common.continue')}</Button>
        <Button variant="ghost" disabled={busy} onClick={onDone}>{t('builtin.firstBot.skip')}</Button>
      </div>
    </SetupStep>
  )
}
