/*
 * Condenses what is known about a removal into flags and one status text. It filters the operation
 * rows down to this installation, picks the newest removal and combines its state with the status
 * of the installation itself. It is a pure function: the same rows and statuses give the same
 * answer.
 */
import type { Connector } from '#contract/connectors/connector.ts'
import type { PluginInstallation } from '#contract/plugins/installation.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { operationPending, type OperationRow } from '../basics/useConnectorOperations.ts'

export interface UninstallPresentation {
  /** The newest removal. */
  latest: OperationRow | undefined
  pending: boolean
  removed: boolean
  status: TextKey | undefined
  /** It is gone but for something that can be tried again. */
  retryableCleanup: boolean
  recoverable: boolean
}

/** How far the removal of an installation is, from all that is known of it. */
export function uninstallPresentation(
  { id, status: installed }: Pick<PluginInstallation, 'id' | 'status'>,
  rows: readonly OperationRow[],
  connectors: readonly Pick<Connector, 'pluginInstallationId' | 'statusDetailCode'>[] = [],
): UninstallPresentation {
  const own = rows.filter(({ installationId }) => installationId === id)
  // A row without operation details is kept, since it may be a removal whose state isn't known
  // yet.
  const removals = own.filter(({ connectorId, operation }) => connectorId === null && (!operation || operation.kind === 'uninstall'))
  // The held row stays only if both have details and it is strictly newer; on a tie or with
  // details missing, the later row in the list wins.
  const latest = removals.reduce<OperationRow | undefined>((held, row) => (held?.operation && row.operation && held.operation.createdAt > row.operation.createdAt ? held : row), undefined)
  const state = latest?.operation?.state
  // Once the newest removal has details, its failure code alone decides. The connections are
  // consulted only without them.
  const retryableCleanup = latest?.operation
    ? latest.operation.failureCode === 'cleanup_incomplete'
    : connectors.some(({ pluginInstallationId, statusDetailCode }) => pluginInstallationId === id && statusDetailCode === 'cleanup_incomplete')
  const removed = installed === 'removed' || state === 'done'
  const isUnknown = latest?.unknown === true
  const ended = state === 'error' || state === 'cancelled'
  const status = (): TextKey | undefined => {
    // The order is the rule: a finished removal hides older trouble, and a failed cleanup gets its
    // own text before the general failure would.
    if (removed) return 'connectors.removed'
    if (retryableCleanup) return 'connectors.cleanupIncomplete'
    if (isUnknown) return 'connectors.uninstallUnknown'
    if (ended) return state === 'error' ? 'connectors.uninstallFailed' : 'connectors.uninstallCancelled'
    if (latest && operationPending(latest)) return 'connectors.removing'
    return installed === 'removing' ? 'connectors.uninstallUnknown' : undefined
  }
  return {
    latest,
    pending: own.some((row) => operationPending(row) && !(retryableCleanup && row === latest)),
    removed,
    status: status(),
    retryableCleanup,
    recoverable: !removed && (installed === 'removing' || isUnknown || ended),
  }
}
