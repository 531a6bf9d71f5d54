import type { ContextMessage } from '#platform/agent/context.ts'
import type { Session } from '#platform/agent/session.ts'
import { pictureOf } from '#platform/agent/pictures.ts'
import { untilAborted } from '#platform/base/wait.ts'

import { AgentError } from '../../engine/agentError.ts'
import type { RunRequest } from '../../engine/runContext.ts'
import { services as factsOf } from '../../services/facts/index.ts'
import { context as words } from '../../words/context.ts'
import { defineExtension } from '../extension.ts'
import { groupProfile, type GroupContext } from './groupContext.ts'
import { mergeKnown, shortHash } from './groupReference.ts'
import { GroupReferences } from './groupReferences.ts'
import { addReference, disarmStates, notesFirst, referenceOf, withImages, withState } from './notes.ts'

const MAX_REFRESH_MS = 20_000

/**
 * Tells the model what it should know and how things stand, as notes in the conversation. The system prompt and all that
 * was said stay as they were, so that providers read them for a fraction of the price.
 */
export const extensions = defineExtension((api, brain, context) => {
  const facts = factsOf(brain)
  let blocks: ReadonlyMap<string, string> = new Map()
  let group: GroupReferences | undefined

  api.on('before_agent_start', async ({ run, sections }) => {
    sections.set('veskbot_state_notice', words.notice)
    // What a Bot learns during a run is told from the next one on.
    blocks = await facts.blocks(context)
    const now = await currentGroup(context.request, run.signal)
    if (!now) return
    const profile = groupProfile(now)
    if (profile === undefined) throw new AgentError('context_too_large')
    sections.set('veskbot_group', profile)
    group = new GroupReferences(run, profile)
  })
  api.on('context_with_system', async ({ run: { session, signal }, messages }) => {
    const now = await currentGroup(context.request, signal)
    const images = new Map(now?.images.map(({ image }) => [pictureOf(image).name, image]))
    const known = disarmStates(messages).map((item) => withImages(item, images))
    const informed = tellBlocks(session, known, blocks)
    const inGroup = now && group ? group.apply(informed, now) : informed
    return { messages: notesFirst(withState(session, inGroup, facts.state(context))) }
  })
})

async function currentGroup({ group }: RunRequest, signal: AbortSignal): Promise<GroupContext | undefined> {
  if (!group) return undefined
  const inTime = AbortSignal.any([signal, AbortSignal.timeout(MAX_REFRESH_MS)])
  try {
    return await untilAborted(group.context(inTime), inTime)
  } catch {
    signal.throwIfAborted()
    throw new AgentError('context_unavailable')
  }
}

/** Adds the blocks that the model doesn't know yet, or no longer so. */
function tellBlocks(session: Session, messages: readonly ContextMessage[], blocks: ReadonlyMap<string, string>): ContextMessage[] {
  const { blocks: known = {} } = mergeKnown(messages.flatMap((item) => referenceOf(item)?.known ?? []))
  const hashes = new Map([...blocks].map(([name, text]) => [name, text && shortHash(text)]))
  const news = [...blocks].filter(([name]) => hashes.get(name) !== (known[name] ?? ''))
  if (news.length === 0) return [...messages]
  const text = [words.reference, ...news.map(([name, block]) => words.block(name, block))].join('\n')
  const told = Object.fromEntries(news.map(([name]) => [name, hashes.get(name) ?? '']))
  return [...messages, addReference(session, text, { kind: 'context', known: { blocks: told } })]
}
