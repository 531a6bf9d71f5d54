/*
 * Exhibits the evidence panel at two widths, once expanded and once narrowed to a root, both on
 * one example peer.
 */
import { useState } from 'react'

import { RpcContext } from '../base/rpc.ts'
import { WorkspaceContext } from '../base/workspace.ts'
import { WorkspaceStore } from '../base/workspaceStore.ts'
import { Exhibit, Exhibition } from '../gallery/Exhibit.tsx'
import { EvidencePanel } from './EvidencePanel.tsx'
import { exampleEvidence, exampleTopic } from './exampleEvidence.ts'

const workspace = new WorkspaceStore()

/** What a Bot's claim rests on. */
export function Evidence() {
  // The function itself is handed to `useState`, which calls it for the first render. A peer made
  // anew in each render would make the hooks that depend on it read again.
  const [peer] = useState(exampleEvidence)
  return (
    <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
      <WorkspaceContext value={workspace}>
        <Exhibition>
          <Exhibit name="EvidencePanel">
            <div style={{ width: 380 }}><EvidencePanel {...exampleTopic} expanded /></div>
            <div style={{ width: 300 }}><EvidencePanel {...exampleTopic} rootId="home" /></div>
          </Exhibit>
        </Exhibition>
      </WorkspaceContext>
    </RpcContext>
  )
}
