/*
 * Reads the skills and connection commands of the owners in a scope over RPC and keeps the latest
 * joined list in state. A request object stands for each reading that is due: a change of scope,
 * depth, peer or the reload count makes a new one, which runs the effect again. The effect asks
 * for both kinds for each owner at once, waits until all calls have settled, and stores one list
 * beside the request it answers. Comparing that request with the present one tells whether the
 * list is still being renewed.
 */
import { useEffect, useMemo, useState } from 'react'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { type BrainPeer, useRpc, useRpcEvent } from '../../base/rpc.ts'
import { type Command, type CommandOwner, isUsable } from './commands.ts'

/**
 * With four pages of 50, one owner gives at most 200 skills and 200 connection commands.
 */
const PAGE = 50
const MAX_PAGES = 4

export interface CommandScope {
  /** The first one's commands need no name behind them. */
  owners: readonly CommandOwner[]
  groupId?: string | undefined
  /** The Bot only plans. */
  readOnly: boolean
}

/**
 * The joined answer of all owners. When some readings fail, the commands of the others are still
 * there and failed is set.
 */
export interface CommandList {
  commands: readonly Command[]
  hasMore: boolean
  failed: boolean
  /** This brain knows of commands at all. */
  isOffered: boolean
}

interface Found {
  commands: Command[]
  hasMore: boolean
}

/** What can be written after a slash, read as soon as somebody writes one. A scope stays the same object until it changes. */
export function useCommandList(scope: CommandScope, isWanted: boolean) {
  const { peer } = useRpc()
  // The depth remembers the scope it was chosen for, so another scope starts at one page again
  // without an effect to reset it.
  const [depth, setDepth] = useState({ scope, pages: 1 })
  const pages = depth.scope === scope ? depth.pages : 1
  const [changes, setChanges] = useState(0)
  const reload = (): void => setChanges((count) => count + 1)
  const [read, setRead] = useState<{ request: object; peer: BrainPeer; scope: CommandScope; list: CommandList }>()
  /** A new one for each reading that is due. */
  const request = useMemo(() => ({ scope, pages, changes, peer }), [scope, pages, changes, peer])

  // Changes are ignored while no list is wanted, since the effect reads afresh as soon as one is.
  useRpcEvent('skills.changed', ({ botId, groupId }) => {
    if (isWanted && groupId === scope.groupId && scope.owners.some(({ id }) => id === botId)) reload()
  })
  useRpcEvent('permissions.changed', () => isWanted && reload())
  // Every run starts at the first page. The former list stays visible meanwhile, as long as peer
  // and scope are the same.
  useEffect(() => {
    if (!peer || !isWanted) return undefined
    const reading = new AbortController()
    const { signal } = reading
    void Promise.allSettled([
      ...scope.owners.map((owner) => readSkills({ ...request, peer, owner, signal })),
      ...scope.owners.map((owner) => readConnections({ ...request, peer, owner, signal })),
    ]).then((results) => {
      if (!signal.aborted) setRead({ request, peer, scope, list: joined(results) })
    })
    // Aborting on cleanup also keeps a late answer from replacing a newer one, as the signal is
    // checked before the state is set.
    return () => reading.abort()
  }, [peer, isWanted, request, scope])

  return {
    list: read && read.peer === peer && read.scope === scope ? read.list : undefined,
    loading: read?.request !== request,
    canReadMore: pages < MAX_PAGES,
    readMore: () => setDepth({ scope, pages: pages + 1 }),
    reload,
  }
}

interface Reading {
  peer: BrainPeer
  scope: CommandScope
  owner: CommandOwner
  pages: number
  signal: AbortSignal
}

async function readSkills({ peer, scope: { groupId }, owner, pages, signal }: Reading): Promise<Found> {
  const commands: Command[] = []
  let before: string | undefined
  for (let page = 0; page < pages; page += 1) {
    const skills = await peer.call('skills.list', { botId: owner.id, groupId, effective: true, enabled: true, builtin: false, limit: PAGE, before }, { signal })
    commands.push(...skills.filter(({ enabled, botId }) => enabled && botId === owner.id).map((skill) => ({ kind: 'skill' as const, owner, skill })))
    // Counts the page before the filter, so skills left out don't end the reading early. Exactly
    // 50 skills count as a full page, and another one is tried.
    if (skills.length < PAGE) return { commands, hasMore: false }
    before = skills.at(-1)?.id
  }
  return { commands, hasMore: true }
}

async function readConnections({ peer, scope: { groupId, readOnly }, owner, pages, signal }: Reading): Promise<Found> {
  const commands: Command[] = []
  let cursor: string | undefined
  for (let page = 0; page < pages; page += 1) {
    const { items, nextCursor } = await peer.call('connections.commands', { botId: owner.id, groupId, readOnly, limit: PAGE, cursor }, { signal })
    commands.push(...items.map((connection) => ({ kind: connection.kind, owner, connection })))
    if (nextCursor === null) return { commands, hasMore: false }
    cursor = nextCursor
  }
  return { commands, hasMore: true }
}

function joined(results: readonly PromiseSettledResult<Found>[]): CommandList {
  // A brain without one of the methods has not failed. With two owners, two skill answers and two
  // methodNotFound errors leave two offered and two found, so failed is false; if all four are
  // unknown, isOffered is false.
  const offered = results.filter((result) => result.status === 'fulfilled' || !isUnknown(result.reason))
  const found = offered.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : []))
  const connections = new Set<string>()
  const commands = found.flatMap((part) => part.commands).filter((command) => {
    if (!isUsable(command)) return false
    if (command.kind === 'skill') return true
    // Two members with the same connection have one command.
    const isNew = !connections.has(command.connection.id)
    connections.add(command.connection.id)
    return isNew
  })
  return { commands, hasMore: found.some(({ hasMore }) => hasMore), failed: found.length < offered.length, isOffered: offered.length > 0 }
}

const isUnknown = (failure: unknown): boolean => failure instanceof RpcError && failure.code === RpcErrorCodes.methodNotFound
