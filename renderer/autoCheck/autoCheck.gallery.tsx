/*
 * Shows FolderCommands in the gallery with two commands, with no decision (null) and as skipped
 * (an empty list). Each example holds its commands in local state, so the buttons work without a
 * brain.
 */
import { useState } from 'react'

import type { FolderChecks } from '#contract/execution/autoCheckMethods.ts'

import { Exhibit, Exhibition } from '../gallery/Exhibit.tsx'
import { FolderCommands } from './FolderCommands.tsx'

const topic = { botId: '00000000-0000-4000-8000-000000000001', conversationId: '00000000-0000-4000-8000-000000000002' }
const folder = { name: 'website', path: '/home/ana/projects/website', home: false }

/** The commands that check a folder, in each state that they can have. */
export function AutoChecks() {
  return (
    <Exhibition>
      <Exhibit name="FolderCommands">
        <Example commands={['npm run lint', 'npm test -- --run']} />
        <Example commands={null} />
        <Example commands={[]} />
      </Exhibit>
    </Exhibition>
  )
}

function Example({ commands: initial }: Pick<FolderChecks, 'commands'>) {
  // The save callback writes here and the result returns as a prop, so an example can move from
  // one state to another.
  const [commands, setCommands] = useState(initial)
  return (
    <div style={{ width: 300 }}>
      <FolderCommands folder={{ ...topic, folder, commands }} botName="Rosa" save={async (next) => setCommands(next)} />
    </div>
  )
}
