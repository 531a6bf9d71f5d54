/*
 * Holds the data and the actions of one opened connection. Details and diagnostics are read again
 * whenever the snapshot number changes, which happens after a finished action, on a change event
 * for this connection or when the opener raises its own number. Actions go through one shared
 * runner that supplies busy and error, and those that return an operation id hand it to operations
 * for tracking. The rows of tracked operations in turn decide which actions are locked, so that
 * starts, stops and changes of access can each follow their own rule.
 */
import { useCallback, useState } from 'react'

import type { ConnectorDiagnostics } from '#contract/connectors/diagnostics.ts'
import { CONNECTOR_STARTUP_MAX_SECONDS, type Connector } from '#contract/connectors/connector.ts'
import { CONFIRMED_MS, type ConnectorDetail, type ConnectorUpdate } from '#contract/connectors/methods.ts'
import type { ConnectorSourceMethods } from '#contract/connectors/sourceChanges.ts'
import type { Result } from '#contract/rpc/tables.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { hostPlatform } from '../../base/hostPlatform.ts'
import { type BrainPeer, useRpcEvent } from '../../base/rpc.ts'
import type { AccessResolver } from '../access/ConnectorAccessEditor.tsx'
import { type Authorization, useAuthorization } from '../basics/useAuthorization.ts'
import { useConnectorAction } from '../basics/useConnectorAction.ts'
import { type ConnectorOperations, operationPending, type OperationRow } from '../basics/useConnectorOperations.ts'
import { useConnectorRead } from '../basics/useConnectorRead.ts'

/**
 * The limit that runConfirmed sets when no system dialog is expected; otherwise the longer wait of
 * CONFIRMED_MS is passed.
 */
const CALL_MS = 30_000
/**
 * Each retry adds this much up to the maximum: 90 seconds become 150. At the maximum
 * retryWithMoreTime is undefined, so no such retry can be offered.
 */
const MORE_SECONDS = 60

export type SourceUpdate = Result<typeof ConnectorSourceMethods, 'connectors.updateFromSource'>
export type Lifecycle = 'enable' | 'disable' | 'restart' | 'disconnect'

export interface Drawer {
  id: string
  /** Grows whenever what is shown may have changed. */
  snapshot: number
  detail: ConnectorDetail | undefined
  diagnostics: ConnectorDiagnostics | undefined
  error: TextKey | undefined
  busy: boolean
  refresh: () => void
  /** Nothing can be changed right now; a start may still be stopped. */
  disabled: boolean
  stopDisabled: boolean
  /** Whether a call could be sent, whatever else goes on. */
  blocked: boolean
  /** The system asks the person something in a dialog of its own. */
  waitingNative: boolean
  latest: OperationRow | undefined
  authorization: Authorization
  sourceUpdate: SourceUpdate | undefined
  lifecycle: (kind: Lifecycle) => Promise<boolean>
  authorize: (token?: string) => Promise<void>
  cancelAuthorization: () => Promise<void>
  replaceToken: (tokenName: string, token: string) => Promise<boolean>
  setOutsideSandbox: (enabled: boolean) => Promise<void>
  saveStartup: (seconds: number | null) => Promise<void>
  retryWithMoreTime: (() => void) | undefined
  update: (patch: Omit<ConnectorUpdate, 'id' | 'expectedRevision'>, resolveAccess?: AccessResolver) => Promise<Connector | undefined>
  updateFromSource: (confirmed: boolean) => Promise<void>
  resolveSite: (host: string, action: 'allow' | 'reset') => void
}

/** Reads one connection and changes it. Each change names the revision that is shown, so that nothing is overwritten unseen. */
export function useDrawer(id: string, openerSnapshot: number, operations: ConnectorOperations, changed: () => void): Drawer {
  const [own, setOwn] = useState(0)
  const refresh = useCallback(() => setOwn((count) => count + 1), [])
  // Adding the two counters makes a step of either one change the number, as long as both only
  // grow.
  const snapshot = own + openerSnapshot
  const detailRead = useConnectorRead(useCallback((peer: BrainPeer, signal: AbortSignal) => peer.call('connectors.get', { id }, { signal }), [id]), snapshot)
  const diagnosticsRead = useConnectorRead(useCallback((peer: BrainPeer, signal: AbortSignal) => peer.call('connectors.diagnostics', { id }, { signal }), [id]), snapshot)
  useRpcEvent('connectors.changed', ({ connectorId }) => connectorId === id && refresh())

  // Runs after actions and after authorization alike: first this connection is read again, then
  // the opener is told.
  const settled = (): void => {
    refresh()
    changed()
  }
  const { run, busy, error, disabled: cannotRun } = useConnectorAction(settled)
  const authorization = useAuthorization(settled)
  const [waitingNative, setWaitingNative] = useState(false)
  const [sourceUpdate, setSourceUpdate] = useState<SourceUpdate>()

  const detail = detailRead.value
  const connector = detail?.connector
  // A row without a connection concerns the whole installation, such as its removal, and so holds
  // up each connection that belongs to it.
  const rows = operations.rows.filter(({ connectorId, installationId }) =>
    connectorId === null ? installationId === connector?.pluginInstallationId : connectorId === id)
  const pendingRows = rows.filter(operationPending)
  // The length check keeps an empty list from counting as stoppable. A single pending row that
  // isn't a start is enough to rule stopping out.
  const stopAvailable = pendingRows.length > 0 && pendingRows.every((row) => isStoppableStart(row, connector))
  // Three locks, from loose to strict: blocked looks only at whether a call makes sense,
  // stopDisabled lets a running start be stopped, and disabled gives way to any pending operation.
  // During a plain start, stopDisabled is false while disabled is true.
  const blocked = cannotRun || !connector || detailRead.error !== undefined
  const disabled = blocked || pendingRows.length > 0
  const stopDisabled = blocked || (pendingRows.length > 0 && !stopAvailable)

  const isWindows = hostPlatform() === 'win32'
  // On Windows each start may bring up the system's dialog, elsewhere only the start of a
  // connection that runs outside the sandbox.
  const asksWhenStarting = isWindows || (connector?.outsideSandbox ?? false)
  const track = (operationId: string | null): void => {
    if (connector && operationId !== null) operations.track(operationId, connector.pluginInstallationId, id)
  }
  /** Such calls may wait for the system's own dialog. */
  const runConfirmed = async <Answer>(mayAsk: boolean, operation: (peer: BrainPeer, signal: AbortSignal) => Promise<Answer>): Promise<Answer | undefined> => {
    // Set before the call and cleared after it, so the hint about a dialog shows just while one
    // may be open.
    setWaitingNative(mayAsk)
    const answer = await run(operation, mayAsk ? CONFIRMED_MS : CALL_MS)
    setWaitingNative(false)
    return answer
  }
  // The 0 merely fills the gap while nothing is loaded; the actions that send this return early
  // without a connector.
  const change = { id, expectedRevision: connector?.revision ?? 0 }

  const seconds = detail?.startup?.seconds
  const extend = async (longer: number): Promise<void> => {
    if (!connector || disabled) return
    const started = await runConfirmed(asksWhenStarting, async (peer, signal) => {
      // The update raises the revision, so the second call has to use the one it returns. With the
      // revision shown on screen it would refer to a state that is already past.
      const { revision: expectedRevision } = await peer.call('connectors.update', { ...change, startupTimeoutSec: longer }, { signal })
      // What runs outside the sandbox has to be agreed to once more.
      return connector.outsideSandbox && !isWindows
        ? await peer.call('connectors.setOutsideSandbox', { id, expectedRevision, enabled: true }, { signal })
        : await peer.call('connectors.restart', { id, expectedRevision }, { signal })
    })
    track(started?.operationId ?? null)
  }

  return {
    id, snapshot, detail, diagnostics: diagnosticsRead.value, error: detailRead.error ?? error, busy, refresh, disabled, stopDisabled, blocked, waitingNative, latest: rows.at(-1), authorization, sourceUpdate,
    async lifecycle(kind) {
      const starts = kind === 'enable' || kind === 'restart'
      // Starting needs a connection with nothing pending, whereas disabling and disconnecting must
      // also work while a start is under way, which is how a start is stopped.
      if (!connector || (starts ? disabled : stopDisabled)) return false
      const answer = await runConfirmed(starts && asksWhenStarting, (peer, signal) => {
        if (kind === 'restart') return peer.call('connectors.restart', change, { signal })
        if (kind === 'disconnect') return peer.call('connectors.disconnect', change, { signal })
        return peer.call('connectors.setEnabled', { ...change, enabled: kind === 'enable' }, { signal })
      })
      track(answer?.operationId ?? null)
      // An undefined answer means that the call didn't succeed; the reason is in error.
      return answer !== undefined
    },
    async authorize(token) {
      if (!connector) return
      // An empty token is treated like none and isn't sent.
      const answer = await run((peer, signal) => peer.call('connectors.authorize', { ...change, ...(token && { token }) }, { signal }))
      // Only without a token does an authorization go on after the call, so only then is its id
      // followed.
      if (answer && !token) authorization.begin(answer.authorizationId)
    },
    async cancelAuthorization() {
      const { id: authorizationId } = authorization
      if (authorizationId === undefined) return
      // The authorization is forgotten only after the call has succeeded; after a failure it stays
      // and can be cancelled again.
      if (await run((peer, signal) => peer.call('connectors.cancelAuthorization', { authorizationId }, { signal }))) authorization.forget()
    },
    async replaceToken(tokenName, token) {
      if (!connector) return false
      return (await run((peer, signal) => peer.call('connectors.authorize', { ...change, token, tokenName }, { signal }))) !== undefined
    },
    async setOutsideSandbox(enabled) {
      if (!connector || disabled) return
      // Only turning this on may bring up the system's dialog, so turning it off gets the short
      // limit.
      const answer = await runConfirmed(enabled, (peer, signal) => peer.call('connectors.setOutsideSandbox', { ...change, enabled }, { signal }))
      track(answer?.operationId ?? null)
    },
    async saveStartup(startupTimeoutSec) {
      if (connector && !disabled) await run((peer, signal) => peer.call('connectors.update', { ...change, startupTimeoutSec }, { signal }))
    },
    retryWithMoreTime:
      seconds !== undefined && seconds < CONNECTOR_STARTUP_MAX_SECONDS ? () => void extend(Math.min(CONNECTOR_STARTUP_MAX_SECONDS, seconds + MORE_SECONDS)) : undefined,
    async update(patch, resolveAccess) {
      // A first start may take minutes, in which people choose already who may use it.
      const isAccess = resolveAccess !== undefined || patch.access !== undefined
      // A change of access therefore needs only a usable connection, while other changes wait
      // until nothing is pending.
      if (!connector || (isAccess ? blocked : disabled)) return undefined
      return run(async (peer, signal) => {
        // Resolved inside the run, so busy and error cover this step too. Its result is spread
        // last and replaces an access given in the patch.
        const access = resolveAccess && { access: await resolveAccess(peer, signal) }
        return peer.call('connectors.update', { ...change, ...patch, ...access }, { signal })
      })
    },
    async updateFromSource(confirmed) {
      if (!connector || disabled) return
      // A confirmation names the digest from the previous answer, which ties the consent to the
      // source that was shown. The first, unconfirmed call has none to send.
      const expectedDigest = confirmed ? sourceUpdate?.sourceDigest : undefined
      setSourceUpdate(await run((peer, signal) => peer.call('connectors.updateFromSource', { ...change, confirmed, ...(expectedDigest && { expectedDigest }) }, { signal }), CONFIRMED_MS))
    },
    // Sends no revision, unlike the changes above, and reports its outcome through busy and error
    // instead of a result.
    resolveSite: (host, action) => void run((peer, signal) => peer.call('connectors.network.resolve', { id, host, action }, { signal })),
  }
}

/** A start can be stopped until calls are drained for it. */
function isStoppableStart({ operation }: OperationRow, connector: Connector | undefined): boolean {
  // Without operation details the connection's own status has to tell whether this is a start.
  if (!operation) return connector?.status === 'starting'
  const { kind, state, phase } = operation
  // Both open states qualify, but the draining phase ends the chance to stop even while the state
  // is still running.
  return (kind === 'enable' || kind === 'restart') && (state === 'pending' || state === 'running') && phase !== 'draining'
}
