/*
 * Shows a Composer whose draft already begins with a slash, so that the command list can be looked
 * at without typing. Sample skills and connections are served by handlers on one of two connected
 * peers, and the other peer reaches the Composer through RpcContext. Nothing is sent: `onSend` and
 * `onStop` do nothing.
 */
import { useState } from 'react'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { NavigationProvider } from '../../base/NavigationProvider.tsx'
import { RpcContext } from '../../base/rpc.ts'
import { ComposerDrafts, DraftsContext } from '../../common/composerDrafts.ts'
import { connectedPeers } from '../../common/testPeers.ts'
import { useWords } from '../../gallery/useWords.ts'
import { Composer } from '../Composer.tsx'

const conversation = { getSnapshot: () => ({ messages: [] }), subscribe: () => () => {} }
/**
 * Pads the number to the twelve digits of a UUID's last group, so `id(10)` ends in `000000000010`.
 * The ids are well formed and the same on every load.
 */
const id = (number: number): string => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`
const at = '2026-03-04T08:00:00.000Z'

/** Somebody has begun a message with a slash. */
export function Commands() {
  const say = useWords()
  // Peers, store and commands are made once, in the state initializer; making them on each render
  // would throw away the text and the connection.
  const [{ peer, drafts, commands }] = useState(() => {
    const [page, brain] = connectedPeers(Methods, Events)
    const skills = [
      [say('周报', 'Weekly report'), say('把一周的工作整理成一页，先写结果，再写下周的计划。', 'Puts the work of a week on one page: first what came of it, then what is planned for the next week.')],
      [say('整理发票', 'Sort invoices'), say('按月份和供应商归档。', 'Files them by month and by who sent them.')],
    ] as const
    // Returns the skills under whichever `botId` was asked for. Their ids are 0 and 1, the
    // connections have 10 and 11 and the owner 20, so none collide.
    brain.handle('skills.list', ({ botId }) => skills.map(([name, description], index) => ({
      id: id(index), botId, name, description, source: 'taught', enabled: true, lastUsedAt: null, createdAt: at, updatedAt: at,
    })))
    brain.handle('connections.commands', () => ({
      items: [{ id: id(10), kind: 'app', name: say('日历', 'Calendar'), token: 'calendar' }, { id: id(11), kind: 'mcp', name: 'Linear', token: 'linear' }],
      nextCursor: null,
    }))
    const begun = new ComposerDrafts()
    // Written before the Composer mounts, under the same key that it gets as `draftKey`.
    begun.write('key', { text: '/' })
    return { peer: page, drafts: begun, commands: { owners: [{ id: id(20), name: 'Rosa' }], readOnly: false } }
  })
  return (
    <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
      <NavigationProvider>
        <DraftsContext value={drafts}>
          <main style={{ display: 'grid', alignContent: 'end', gap: 8, maxWidth: 720, height: '100vh', margin: '0 auto', padding: 24 }}>
            <Composer name="Rosa" draftKey="key" conversation={conversation} acceptsImages running={false} ready commands={commands} onSend={() => {}} onStop={() => {}} />
          </main>
        </DraftsContext>
      </NavigationProvider>
    </RpcContext>
  )
}
