/*
 * Shows the connection views filled with example data. Brain takes a connected pair of peers,
 * registers the answers on one and hands the other to the views through RpcContext, next to a
 * fixed workspace. The exported examples each wrap a view in a Brain of their own, so what one
 * changes through its peer does not pass through another's. Opened adds the snapshot and the
 * operations that a single connection's details need.
 */
import { type ReactNode, useState } from 'react'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { emptyWorkspace, WorkspaceContext } from '../base/workspace.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { exampleGroup, exampleMembers } from '../groups/exampleGroup.ts'
import { answerSecrets } from '../secrets/exampleSecrets.ts'
import { ImportPlugin } from './adding/ImportPlugin.tsx'
import { Connections } from './Connections.tsx'
import { ConnectorDetails, type ConnectorDetailsProps } from './details/ConnectorDetails.tsx'
import { answerConnections, exampleId } from './exampleConnections.ts'
import { useConnectorOperations } from './basics/useConnectorOperations.ts'

const bots = exampleMembers('Vesk', 'Rosalind, who knows all about roses', 'Ada', 'Grace')
/**
 * The group is built from the first three bots; the fourth is left out of it.
 */
const workspace = { ...emptyWorkspace, loading: false, bots, groups: [exampleGroup(bots.slice(0, 3))] }
/**
 * The workspace does not change, so getSnapshot returns the same object at each call and subscribe
 * has nobody to notify; it still gives back a function for unsubscribing.
 */
const source = { getSnapshot: () => workspace, subscribe: () => () => {}, refresh: async () => {}, more: async () => {} }

/**
 * The order counts: ConnectionNeedsKey opens id 2 and ConnectionFailed id 3, which go with the
 * second entry, needs_auth, and the third, error. New entries therefore belong further down. Seven
 * written entries and 23 generated ones make 30.
 */
const examples = [
  { name: 'Notes', about: 'notes-server' },
  { name: 'Mail', about: 'mail.example.com', kind: 'mcp_remote', status: 'needs_auth' },
  { name: 'Files of the office', about: 'files-server', status: 'error' },
  { name: 'Calendar', about: 'calendar.example.com', kind: 'mcp_remote', users: bots.slice(1, 3).map(({ id }) => id) },
  { name: 'The warehouse in the north, with everything that was ever stored in it and where', about: 'Reads and books goods of all warehouses, those of partners included, in the order in which they came', outsideSandbox: true, users: [] },
  { name: '项目资料库', about: '查找项目的文档和图纸', status: 'disabled' },
  { name: 'Weather', about: 'weather-server', status: 'starting' },
  ...Array.from({ length: 23 }, (_, index) => ({ name: `Machine ${index + 1}`, about: 'machine-server' })),
] as const

function Brain({ isEmpty = false, children }: { isEmpty?: boolean; children: ReactNode }) {
  // The initializer keeps one pair of peers while the component is mounted. A new peer on each
  // render would make the hooks that depend on it start their reads and waits again.
  const [rpc] = useState(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    answerConnections(brain, isEmpty ? [] : examples)
    answerSecrets(brain, bots[1]?.id ?? '')
    brain.handle('bots.list', () => bots)
    brain.handle('groups.list', () => workspace.groups)
    return { peer, state: 'ready', consumeNavigation: () => {} } as const
  })
  return (
    <RpcContext value={rpc}>
      <WorkspaceContext value={source}><NavigationProvider>{children}</NavigationProvider></WorkspaceContext>
    </RpcContext>
  )
}

export const ConnectionList = () => <Brain><Connections /></Brain>
export const ConnectionsEmpty = () => <Brain isEmpty><Connections /></Brain>

/**
 * Ties the two halves together: news of an operation calls changed, changed raises the snapshot,
 * and the details get the new number.
 */
function Opened(props: Pick<ConnectorDetailsProps, 'id' | 'initialSection'>) {
  const [snapshot, setSnapshot] = useState(0)
  // Counting from the current state lets several changes before one render each add 1.
  const changed = (): void => setSnapshot((count) => count + 1)
  const operations = useConnectorOperations(changed)
  // Removing and closing do nothing here, so the example stays open.
  return <ConnectorDetails {...props} snapshot={snapshot} operations={operations} changed={changed} remove={() => {}} close={() => {}} />
}

export const ConnectionTools = () => <Brain><Opened id={exampleId(1)} /></Brain>
export const ConnectionUsers = () => <Brain><Opened id={exampleId(1)} initialSection="access" /></Brain>
export const ConnectionAdvanced = () => <Brain><Opened id={exampleId(1)} initialSection="advanced" /></Brain>
export const ConnectionNeedsKey = () => <Brain><Opened id={exampleId(2)} /></Brain>
export const ConnectionFailed = () => <Brain><Opened id={exampleId(3)} /></Brain>
export const ConnectionAdding = () => <Brain><ImportPlugin custom changed={() => {}} connected={() => {}} close={() => {}} /></Brain>
