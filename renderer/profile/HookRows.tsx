/*
 * Offers a Bot's hook settings and stores each change through `useBotHooks`. Formatting can't be
 * stored without a command, so turning it on without one only opens the command field. The command
 * and the switch are then saved together. A failed switch shows a line at the bottom, while a
 * failed command is reported by its own field.
 */
import { useState } from 'react'

import { BotHooksConfigSchema } from '#contract/bots/hooks.ts'
import type { Bot } from '#contract/bots/bot.ts'

import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { Switch } from '../kit/Switch.tsx'
import { useT } from '../kit/texts.ts'
import { InlineField } from './InlineField.tsx'
import { useBotHooks } from './useBotHooks.ts'

/** Whether a command tidies what the Bot writes, and whether the person hears when it is done. */
export function HookRows({ bot }: { bot: Bot }) {
  const t = useT()
  const { config, failed, reload, save } = useBotHooks(bot.id)
  const [notSaved, setNotSaved] = useState(false)
  /** Asked for, and without a command yet: nothing can be stored until there is one. */
  const [waiting, setWaiting] = useState(false)
  const change = async (part: Parameters<typeof save>[0]): Promise<boolean> => {
    const saved = await save(part)
    setNotSaved(!saved)
    return saved
  }
  const switchFormat = async (formatOnWrite: boolean): Promise<void> => {
    // With `formatCommand` empty, turning the switch on sends nothing: `waiting` alone makes it
    // look checked. Turning it off again clears `waiting`, and as the stored value is already
    // false, the comparison below sends nothing either.
    const needsCommand = formatOnWrite && !config?.formatCommand
    setWaiting(needsCommand)
    if (!needsCommand && formatOnWrite !== config?.formatOnWrite) await change({ formatOnWrite })
  }
  const saveCommand = async (formatCommand: string): Promise<string | undefined> => {
    // Emptying the command turns formatting off in the same save, which also hides the field. A
    // first command entered while `waiting` turns it on.
    const formatOnWrite = formatCommand !== '' && (waiting || config?.formatOnWrite === true)
    // Checks the whole config as it would become, with the untouched parts taken from `config`,
    // before anything is sent.
    if (!BotHooksConfigSchema.safeParse({ ...config, formatCommand, formatOnWrite }).success) return t('hooks.invalidCommand')
    if (!(await save({ formatCommand, formatOnWrite }))) return t('settings.notSaved')
    // Cleared only after a successful save. Doing it earlier would hide the field, and the typed
    // command with it, when the save fails.
    setWaiting(false)
    return undefined
  }
  const formats = waiting || config?.formatOnWrite === true
  // Until the config is read the switches show off, and blocking them keeps that placeholder from
  // being changed as if it were stored.
  const disabled = !config || Boolean(bot.archivedAt)
  return (
    <>
      <SettingsRow label={t('hooks.notify')} note={t('hooks.notifyNote')}>
        <Switch
          label={t('hooks.notify')}
          checked={config?.notifyOnCompletion ?? false}
          disabled={disabled}
          onCheckedChange={(notifyOnCompletion) => void change({ notifyOnCompletion })}
        />
      </SettingsRow>
      {bot.category !== 'image' && (
        <SettingsRow label={t('hooks.format')} note={t('hooks.formatNote')}>
          <Switch label={t('hooks.format')} checked={formats} disabled={disabled} onCheckedChange={(next) => void switchFormat(next)} />
        </SettingsRow>
      )}
      {bot.category !== 'image' && formats && (
        <SettingsRow stacked label={t('hooks.command')} note={t(waiting ? 'hooks.needCommand' : 'hooks.note')}>
          <InlineField framed hideLabel label={t('hooks.command')} placeholder="npx prettier --write" value={config?.formatCommand ?? ''} maxLength={1000} save={saveCommand} />
        </SettingsRow>
      )}
      {failed && (
        <SettingsLine tone="danger" role="alert" action={<Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>}>
          {t('hooks.loadFailed')}
        </SettingsLine>
      )}
      {notSaved && <SettingsLine tone="danger" role="alert">{t('settings.notSaved')}</SettingsLine>}
    </>
  )
}
