/*
 * Shows the skill list, the editor and the import dialog in the gallery with example data. Scene
 * joins two peers, lets answerSkills reply on one of them and gives the other to the views through
 * RpcContext. The views therefore make their usual calls and get their answers from the examples.
 */
import { type ReactNode, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { RpcContext } from '../base/rpc.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { SkillEditor } from './editor/SkillEditor.tsx'
import { answerSkills, strangersSkill } from './exampleSkills.ts'
import { SkillImport } from './import/SkillImport.tsx'
import { SkillsSection } from './SkillsSection.tsx'
import { useSkill } from './useSkill.ts'

const time = '2026-03-04T08:15:00.000Z'
const bot: Bot = {
  id: crypto.randomUUID(), name: 'Rosalind', isMain: false, category: 'chat', avatarShape: 'blob', avatarColor: 'pink', avatarEyes: 'dot', systemPrompt: '',
  modelProvider: null, modelId: null, thinkingLevel: 'off', createdAt: time, updatedAt: time,
}

/**
 * Takes a function as its children, because the id of the first example skill is known only once
 * the answers are set up.
 */
function Scene({ children }: { children: (skillId: string) => ReactNode }) {
  // Made in the state initializer, so later renders keep the same peers and whatever the views
  // have changed through them.
  const [{ rpc, first }] = useState(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    const { first } = answerSkills(brain, bot.id)
    return { first, rpc: { peer, state: 'ready', consumeNavigation: () => {} } as const }
  })
  return <RpcContext value={rpc}>{children(first)}</RpcContext>
}

/** As in a Bot's panel: the list, and one of them. */
export const Skills = () => (
  <Scene>
    {(first) => (
      <main style={{ display: 'flex', gap: 32, padding: 24 }}>
        {[undefined, first].map((skillId) => <div key={skillId} style={{ width: 372 }}><SkillsSection bot={bot} skillId={skillId} send={async () => true} /></div>)}
      </main>
    )}
  </Scene>
)

export const SkillEditing = () => <Scene>{(first) => <Edited skillId={first} />}</Scene>

/**
 * A component of its own, since useSkill needs the context that Scene provides around it. It draws
 * nothing until the whole skill is there; the first, partial answer isn't enough to edit.
 */
function Edited({ skillId }: { skillId: string }) {
  const { content, isWhole } = useSkill(skillId, () => {})
  return content && isWhole && <SkillEditor bot={bot} edited={content} close={() => {}} />
}

/**
 * Takes the place of what useSkillImport returns. Its functions do nothing, so the dialog stays
 * open whatever is pressed.
 */
const importing = { busy: false, error: undefined, confirm: async () => {}, leave: () => {} }
export const SkillImporting = () => <Scene>{() => <SkillImport botName={bot.name} preview={strangersSkill(bot.id)} importing={importing} />}</Scene>
