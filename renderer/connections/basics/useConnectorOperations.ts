import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'

import { type ConnectorFailureCode } from '#contract/connectors/connector.ts'
import { type ConnectorOperation, operationPending as isPending } from '#contract/connectors/operation.ts'

import { useRpc, useRpcEvent } from '../../base/rpc.ts'

const MOST_ROWS = 60
const POLL_MS = 2000
const CALL_MS = 5000
const MOST_ATTEMPTS = 15

/** One operation that is followed. */
export interface OperationRow {
  id: string
  installationId: string
  /** Null when it is about the whole installation. */
  connectorId: string | null
  /** Missing until it was read once. */
  operation?: ConnectorOperation
  /** How often it was asked for since its last news. */
  attempts: number
  /** Given up: nobody can say how it ended. */
  unknown: boolean
}

export interface ConnectorOperations {
  rows: readonly OperationRow[]
  track: (id: string, installationId: string, connectorId: string | null) => void
  /** Follows again what was given up. */
  check: () => void
}

export const operationPending = ({ unknown, operation }: OperationRow): boolean => !unknown && (!operation || isPending(operation))

/** A connection that signs in as the system does has no key that could be missing. */
export const connectionFailureCode = (code: ConnectorFailureCode, systemAuth: boolean): ConnectorFailureCode =>
  systemAuth && code === 'secret_required' ? 'connection_failed' : code

/** Takes in the news of an operation unless newer ones are there. */
export function mergeOperation(rows: readonly OperationRow[], operation: ConnectorOperation): readonly OperationRow[] {
  const { id, installationId, connectorId } = operation
  const known = rows.find((row) => row.id === id)
  if (known?.operation && known.operation.revision >= operation.revision) return rows
  return [...rows.filter((row) => row !== known), { id, installationId, connectorId, operation, attempts: 0, unknown: false }].slice(-MOST_ROWS)
}

const asked = (row: OperationRow): OperationRow =>
  operationPending(row) ? { ...row, attempts: row.attempts + 1, unknown: row.attempts + 1 >= MOST_ATTEMPTS } : row

/** Follows what the brain goes on with after it has answered: by its events, and by asking in case one was missed. */
export function useConnectorOperations(changed: () => void): ConnectorOperations {
  const { peer } = useRpc()
  const [rows, setRows] = useState<readonly OperationRow[]>([])
  const [round, setRound] = useState(0)
  const latest = useRef(rows)
  useEffect(() => {
    latest.current = rows
  })
  const tellChange = useEffectEvent(changed)

  useRpcEvent('connectors.operationChanged', (operation) => {
    setRows((current) => mergeOperation(current, operation))
    changed()
  })

  useEffect(() => {
    if (!peer) return undefined
    const polling = new AbortController()
    const { signal } = polling
    let timer: ReturnType<typeof setTimeout>
    const pass = async (): Promise<void> => {
      for (const { id } of latest.current.filter(operationPending)) {
        try {
          const operation = await peer.call('connectors.operation', { operationId: id }, { signal, timeoutMs: CALL_MS })
          if (signal.aborted) return
          setRows((current) => mergeOperation(current, operation))
          if (!isPending(operation)) tellChange()
        } catch {
          if (signal.aborted) return
        }
        setRows((current) => current.map((row) => (row.id === id ? asked(row) : row)))
      }
      timer = setTimeout(() => void pass(), POLL_MS)
    }
    timer = setTimeout(() => void pass(), POLL_MS)
    return () => {
      polling.abort()
      clearTimeout(timer)
    }
  }, [peer, round])

  const track = useCallback<ConnectorOperations['track']>((id, installationId, connectorId) => {
    setRows((current) =>
      current.some((row) => row.id === id) ? current : [...current, { id, installationId, connectorId, attempts: 0, unknown: false }].slice(-MOST_ROWS))
  }, [])
  const check = (): void => {
    setRows((current) => current.map((row) => ({ ...row, attempts: 0, unknown: false })))
    setRound(round + 1)
    changed()
  }
  return { rows, track, check }
}
