/*
 * Lists the tools of a connection in two views that share the same props: ToolsTab turns tools on
 * and off, grouped by reading and writing, and ToolKindRows sets how a tool is classed. Both take
 * the loaded page from the caller, name its tools through useToolLabels and report a change
 * through save, keeping no copy of the tools themselves. What is shown therefore changes only when
 * the caller passes new data. Both lock their controls while the page is loading or has failed.
 */
import { type ReactNode, useState } from 'react'

import type { ConfirmationMode, Connector, ConnectorTool } from '#contract/connectors/connector.ts'

import { Button } from '../../kit/Button.tsx'
import { Chip } from '../../kit/Chip.tsx'
import { SegmentedControl } from '../../kit/SegmentedControl.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { Switch } from '../../kit/Switch.tsx'
import { useT } from '../../kit/texts.ts'
import { ConnectorFeedback } from '../basics/ConnectorFeedback.tsx'
import { ConnectorPagination } from '../basics/ConnectorPagination.tsx'
import type { ConnectorPage } from '../basics/useConnectorPage.ts'
import styles from './details.module.css'
import { useToolLabels } from './toolTitles.ts'

const SHOWN = 4
const MAX_NOTE = 160

export type ToolPage = ConnectorPage<{ items: readonly ConnectorTool[]; nextCursor: string | null }>
/**
 * A change always carries both flags, so whoever sends one has to fill in the flag that stays the
 * same too.
 */
export type ToolChange = Pick<ConnectorTool, 'tool' | 'enabled' | 'readOnly'>

export interface ToolsProps {
  tools: ToolPage
  connector: Connector
  disabled: boolean
  save: (change: ToolChange) => void
}

/** What a connection can do, and what of it Bots may use. */
export function ToolsTab({ tools, connector, disabled, save }: ToolsProps) {
  const t = useT()
  const items = tools.value?.items ?? []
  const { title, description } = useToolLabels(connector.name, items)
  // Locked during loading and after an error, so that no change is based on a list that may be out
  // of date.
  const isLocked = disabled || tools.loading || tools.error !== undefined
  const row = (tool: ConnectorTool): ReactNode => {
    const { enabled, readOnly } = tool
    // A tool that is turned off gets no chip, since asking for confirmation doesn't matter for it.
    const chip = enabled ? chipOf(readOnly, connector.confirmationMode) : undefined
    return (
      <SettingsRow
        key={`${tool.catalogVersion}/${tool.tool}`}
        icon={readOnly ? 'eye' : 'edit'}
        tone={enabled ? (readOnly ? 'blue' : 'orange') : 'neutral'}
        label={title(tool)}
        note={shorten(description(tool))}
      >
        {chip && <Chip tone={chip === 'chipAsk' ? 'orange' : 'neutral'}>{t(`connections.drawer.${chip}`)}</Chip>}
        <Switch
          label={t('connections.drawer.toolSwitch', { name: title(tool) })}
          checked={enabled}
          disabled={isLocked}
          onCheckedChange={(next) => save({ tool: tool.tool, enabled: next, readOnly })}
        />
      </SettingsRow>
    )
  }
  // The counts in the headings come from the items at hand, so with several pages they cover the
  // loaded part and not the whole catalogue.
  const reading = items.filter(({ readOnly }) => readOnly)
  const writing = items.filter(({ readOnly }) => !readOnly)
  return (
    <>
      {reading.length > 0 && <ToolGroup title={t('connections.drawer.readCount', { count: reading.length })}>{reading.map(row)}</ToolGroup>}
      {writing.length > 0 && <ToolGroup title={t('connections.drawer.writeCount', { count: writing.length })}>{writing.map(row)}</ToolGroup>}
      {tools.value && !tools.error && items.length === 0 && <SettingsLine>{t('connections.drawer.noTools')}</SettingsLine>}
      <ConnectorFeedback loading={tools.loading && !tools.value} error={tools.error} retry={tools.refresh} />
      <ConnectorPagination {...tools} disabled={isLocked} />
    </>
  )
}

/** Shows the first few of a long list until the others are asked for. */
function ToolGroup({ title, children }: { title: string; children: readonly ReactNode[] }) {
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  // A button takes as much room as the single row that it would hide.
  const rest = children.length > SHOWN + 1 ? children.length - SHOWN : 0
  return (
    <SettingsSection title={title}>
      {isOpen || rest === 0 ? children : children.slice(0, SHOWN)}
      {rest > 0 && (
        <Button variant="ghost" aria-expanded={isOpen} className={styles['fold']} onClick={() => setOpen(!isOpen)}>
          {isOpen ? t('connections.drawer.less') : t('connections.drawer.more', { count: rest })}
        </Button>
      )}
    </SettingsSection>
  )
}

const modes = ['read_only', 'confirm_write', 'disabled'] as const
const kindLabels = { read_only: 'connectors.toolMode.readOnly', confirm_write: 'connectors.toolMode.confirmWrite', disabled: 'connectors.toolMode.disabled' } as const

/** Lets the person correct what counts as only reading. */
export function ToolKindRows({ tools, connector, disabled, save }: ToolsProps) {
  const t = useT()
  const items = tools.value?.items ?? []
  const { title } = useToolLabels(connector.name, items)
  return items.map((tool) => {
    // A missing lock flag counts as unlocked. A locked tool only loses the read_only choice; it
    // can still be set to confirm writes or be disabled.
    const { enabled, readOnly, readOnlyLocked = false, suggestedReadOnly } = tool
    const name = title(tool)
    return (
      <SettingsRow
        key={`${tool.catalogVersion}/${tool.tool}`}
        label={name}
        note={readOnlyLocked ? t('connectors.toolMode.readOnlyLocked') : suggestedReadOnly && t('connectors.suggested')}
      >
        <SegmentedControl
          label={t('connectors.toolModeFor', { name })}
          options={modes.map((value) => ({ value, label: t(kindLabels[value]), disabled: value === 'read_only' && readOnlyLocked }))}
          value={!enabled ? 'disabled' : readOnly ? 'read_only' : 'confirm_write'}
          disabled={disabled || tools.loading || tools.error !== undefined}
          onValueChange={(mode) => save({ tool: tool.tool, enabled: mode !== 'disabled', readOnly: mode === 'read_only' })}
        />
      </SettingsRow>
    )
  })
}

/**
 * Picks the chip from the tool's kind and the connection's mode. Reading gets chipAsk under
 * always_ask and otherwise none. Writing gets chipOff under read_only and chipAsk under any other
 * mode.
 */
function chipOf(readOnly: boolean, mode: ConfirmationMode): 'chipAsk' | 'chipOff' | undefined {
  if (readOnly) return mode === 'always_ask' ? 'chipAsk' : undefined
  return mode === 'read_only' ? 'chipOff' : 'chipAsk'
}

/**
 * Text of up to 160 characters stays whole. A longer one keeps its first 157 and gets a single
 * ellipsis character, which makes 158.
 */
const shorten = (text: string): string => (text.length > MAX_NOTE ? `${text.slice(0, MAX_NOTE - 3)}…` : text)
