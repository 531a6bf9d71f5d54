/*
 * Offers the confirmation modes of a connection as one group of radio buttons, with an icon, a
 * title and an explanation for each. The modes come from the contract's schema, in its order, and
 * the chosen one is read from the connector.
 */
import { useId } from 'react'

import { type ConfirmationMode, ConfirmationModeSchema, type Connector } from '#contract/connectors/connector.ts'

import type { IconName } from '../../kit/Icon.tsx'
import { IconTile, type TileTone } from '../../kit/IconTile.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './details.module.css'

/**
 * The Record type requires an entry for every mode, so a mode added to the contract fails type
 * checking here until it gets an icon and a tone.
 */
const marks: Readonly<Record<ConfirmationMode, { icon: IconName; tone: TileTone }>> = {
  read_write: { icon: 'edit', tone: 'blue' },
  always_ask: { icon: 'shield', tone: 'orange' },
  read_only: { icon: 'eye', tone: 'neutral' },
}

export interface ConfirmTabProps {
  connector: Connector
  disabled: boolean
  /**
   * Reports the choice and nothing more. The radios are controlled by connector.confirmationMode,
   * so the mark moves once a connector with the new mode is passed in.
   */
  choose: (mode: ConfirmationMode) => void
}

/** When Bots have to ask before they use a connection. */
export function ConfirmTab({ connector, disabled, choose }: ConfirmTabProps) {
  const t = useT()
  // Radios exclude each other by sharing a name; a generated one keeps this group apart from any
  // other on the page.
  const name = useId()
  return (
    <SettingsSection title={t('connections.drawer.tab.confirm')}>
      {ConfirmationModeSchema.options.map((mode) => (
        <label key={mode} className={styles['choice']}>
          <IconTile {...marks[mode]} size="lg" />
          <span>
            <b>{t(`connections.drawer.confirm.${mode}`)}</b>
            <small>{t(`connections.drawer.confirm.${mode}Note`)}</small>
          </span>
          <input type="radio" name={name} checked={connector.confirmationMode === mode} disabled={disabled} onChange={() => choose(mode)} />
        </label>
      ))}
      <SettingsLine>{t('connections.drawer.confirmNote')}</SettingsLine>
    </SettingsSection>
  )
}
