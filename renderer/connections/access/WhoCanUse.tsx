/*
 * Draws the choice of who may use something as a set of face buttons, with an optional switch for
 * everyone above and a note below. It holds no state: the caller says who is on, and a press goes
 * back to the caller as a kind and an id. The new state shows once the caller passes it in again.
 */
import type { ReactNode } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { ConnectionTarget } from '#contract/connectors/availability.ts'
import type { Group } from '#contract/groups/group.ts'

import { BotAvatar } from '../../kit/Avatar.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { Switch } from '../../kit/Switch.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './access.module.css'
import { GroupFace } from './Faces.tsx'

const FACE = 36

interface FacePickerProps {
  bots: readonly Bot[]
  groups: readonly Group[]
  /** Listed, but unknown. They can be turned off. */
  unavailable?: readonly (ConnectionTarget & { name: string })[]
  /** Who the screen was opened for. */
  requestedTarget?: ConnectionTarget | undefined
  isOn: (target: ConnectionTarget) => boolean
  /**
   * Blocks single faces, in addition to `disabled`, which blocks the whole picker.
   */
  isDisabled?: (target: ConnectionTarget) => boolean
  toggle: (target: ConnectionTarget) => void
  disabled: boolean
}

function FacePicker({ bots, groups, unavailable = [], requestedTarget, isOn, isDisabled, toggle, disabled }: FacePickerProps) {
  const t = useT()
  // Brings Bots, groups and unknown entries into one shape, in that order. Group faces are drawn
  // from the Bots given here, so a group whose members aren't among them falls back to a letter.
  const picks = [
    ...bots.map((bot) => ({ kind: 'bot' as const, id: bot.id, name: bot.name, face: <BotAvatar bot={bot} size={FACE} label="" /> })),
    ...groups.map((group) => ({ kind: 'group' as const, id: group.id, name: group.name, face: <GroupFace group={group} bots={bots} size={FACE} /> })),
    ...unavailable.map((gone) => ({ ...gone, face: <span aria-hidden className={styles['letter']} style={{ width: FACE, height: FACE }}>?</span> })),
  ]
  if (picks.length === 0) return <SettingsLine>{t('connections.panel.noBots')}</SettingsLine>
  return (
    <div className={styles['picker']}>
      {picks.map(({ kind, id, name, face }) => {
        const on = isOn({ kind, id })
        // The key carries the kind as well, so a Bot and a group with equal ids stay apart. The
        // mark for the requested one is undefined instead of false, which leaves the attribute out
        // altogether.
        return (
          <button
            key={`${kind}:${id}`}
            type="button"
            title={name}
            aria-pressed={on}
            aria-label={t(on ? 'connections.panel.can' : 'connections.panel.cannot', { name })}
            data-requested={(requestedTarget?.kind === kind && requestedTarget.id === id) || undefined}
            disabled={disabled || isDisabled?.({ kind, id })}
            onClick={() => toggle({ kind, id })}
          >
            {face}
            <span>{name}</span>
          </button>
        )
      })}
    </div>
  )
}

export interface WhoCanUseProps extends FacePickerProps {
  /** Offers to open it to every Bot at once. */
  all?: { on: boolean; disabled: boolean; toggle: (on: boolean) => void } | undefined
  /**
   * Takes the place of the standard line. An empty string would count as a note too, since only a
   * missing one falls back.
   */
  note?: string
  children?: ReactNode
}

/**
 * What isn't used here is passed on to the picker unchanged, so a new picker property needs no
 * change in this function.
 */
export function WhoCanUse({ all, note, children, ...picker }: WhoCanUseProps) {
  const t = useT()
  return (
    <SettingsSection title={t('connections.panel.who')}>
      {all && (
        <SettingsRow icon="users" tone="violet" label={t('connections.drawer.allBots')} note={t('connections.drawer.allBotsNote')}>
          <Switch label={t('connections.drawer.allBots')} checked={all.on} disabled={all.disabled} onCheckedChange={all.toggle} />
        </SettingsRow>
      )}
      <FacePicker {...picker} />
      <SettingsLine>{note ?? t('connections.drawer.whoNote')}</SettingsLine>
      {children}
    </SettingsSection>
  )
}
