/*
 * Derives from a connection's record what the views show of it: its name, its switch, its tone and
 * whether it runs outside the sandbox. The functions keep no state. The checks build on each
 * other, from needsKey to hasFailed to the switch, and the tone uses needsKey as well, so a change
 * there reaches all of them.
 */
import type { BuiltinApp } from '#contract/connectors/apps.ts'
import type { Connector, ConnectorStatus } from '#contract/connectors/connector.ts'
import type { Language } from '#contract/text/language.ts'

import { hostPlatform } from '../../base/hostPlatform.ts'
import type { ChipProps } from '../../kit/Chip.tsx'

/** As its app is called, where it has one. */
export const connectorName = ({ appId, name }: Pick<Connector, 'appId' | 'name'>, apps: readonly BuiltinApp[], language: Language): string =>
  apps.find(({ id }) => id === appId)?.name[language] || name

/** Waits for a key or a sign-in. */
export const needsKey = ({ status }: Pick<Connector, 'status'>): boolean => status === 'needs_setup' || status === 'needs_auth'

export const hasFailed = (connector: Pick<Connector, 'status'>): boolean => needsKey(connector) || connector.status === 'error'

/**
 * An enabled connection that failed or lacks its key shows as off, although its record still says
 * enabled.
 */
export const connectorSwitchChecked = (connector: Pick<Connector, 'status' | 'enabled'>): boolean => connector.enabled && !hasFailed(connector)

/** Windows has no sandbox for such programs. */
export const runsOutsideSandbox = ({ kind, outsideSandbox }: Pick<Connector, 'kind' | 'outsideSandbox'>, platform = hostPlatform()): boolean =>
  kind === 'mcp_stdio' && (outsideSandbox || platform === 'win32')

export function connectorTone(status: ConnectorStatus): NonNullable<ChipProps['tone']> {
  if (status === 'error') return 'danger'
  if (needsKey({ status })) return 'warn'
  return status === 'ready' || status === 'idle' ? 'ok' : 'neutral'
}
