/*
 * Carries messages between the page and the process. Questions from the page go to a single
 * `Questions`, and its answers are posted back under the same id; ports and states from the
 * process are checked and posted to the page. The schemas for these checks are loaded on first
 * use, so several handlers wait for them before they go on. The start-up bridge and the dropping
 * of skill files are exposed directly, without messages.
 */
import type { SkillDropBridge } from '#contract/desktop/bridge.ts'
import * as channels from '#contract/desktop/channels.ts'
import type { ShellBridge } from '#platform/shell/bridge/types.ts'

import { onOwnMessage, postToSelf } from './messages.ts'
import type { Questions } from './questions.ts'
import { createStartupBridge } from './startup.ts'

declare const shellBridge: ShellBridge

const MAX_ID_LENGTH = 64

/** Built when they are first needed: this script runs before the page's first frame, and schemas take a while. */
const records = () => import('./records.ts')

let questions: Questions | undefined
onOwnMessage('veskbot:question', async ({ id, question }) => {
  // A message that fails here is dropped without an answer. The ids of `veskbot` are UUIDs of 36
  // characters and fit well.
  if (typeof id !== 'string' || id.length > MAX_ID_LENGTH || !question) return
  const { Questions } = await records()
  // Assigned after the wait, in one step, so that questions arriving together at the start still
  // share one instance and its counters.
  questions ??= new Questions(shellBridge)
  const answer = await questions.answer(question)
  if (answer) postToSelf({ type: 'veskbot:answer', id, answer })
})

onOwnMessage('veskbot:port-request', () => shellBridge.send(channels.RENDERER_READY_CHANNEL))
shellBridge.on(channels.BUSINESS_PORT_CHANNEL, (options, port) => {
  const scheduled = typeof options === 'object' && options !== null && 'scheduled' in options && options.scheduled === true
  if (port) postToSelf({ type: 'veskbot:port', scheduled }, port)
})
shellBridge.on(channels.BROWSER_FRAMES_CHANNEL, async (value, port) => {
  const { IdSchema } = await records()
  // Anything but an object becomes an empty one, whose missing `botId` then fails the check below.
  const { botId, groupId }: { botId?: unknown; groupId?: unknown } = typeof value === 'object' && value ? value : {}
  const bot = IdSchema.safeParse(botId).data
  // The whole outcome is kept, not just its data: `undefined` is valid for a missing group, but is
  // also the data of a failed check.
  const group = IdSchema.optional().safeParse(groupId)
  if (!port || bot === undefined || !group.success) return
  postToSelf({ type: 'veskbot:browser-frames', botId: bot, ...(group.data !== undefined && { groupId: group.data }) }, port)
})
shellBridge.on(channels.STATUS_CHANNEL, (envelope) => postToSelf({ type: 'veskbot:status', envelope }))
shellBridge.on(channels.UPDATES_STATE_CHANNEL, async (value) => {
  const state = (await records()).DesktopUpdateStateSchema.safeParse(value).data
  if (state) postToSelf({ type: 'veskbot:updates-state', state })
})

// The page posts this one as a plain text.
window.addEventListener('message', ({ source, data }: MessageEvent<unknown>) => {
  if (source === window && data === channels.FIRST_SCREEN_CHANNEL) shellBridge.send(channels.FIRST_SCREEN_CHANNEL)
})

shellBridge.expose('veskbotStartup', createStartupBridge(shellBridge, records))

const dropSkillFiles: SkillDropBridge = async (files) => {
  const { SKILL_DROP_MAX_FILES, SkillDropPathsSchema } = await records()
  // The page may have given anything.
  const list = Array.from(files ?? [])
  // Checked before any path is looked up, so a huge list costs nothing more.
  if (list.length > SKILL_DROP_MAX_FILES) return null
  // The paths are checked as one list, and if that fails the whole drop gives null.
  const dropped = SkillDropPathsSchema.safeParse(await Promise.all(list.map((file) => shellBridge.filePath(file)))).data
  if (!dropped) return null
  const id = await shellBridge.request(channels.SKILL_DROP_CHANNEL, dropped)
  return typeof id === 'string' ? id : null
}
shellBridge.expose('veskbotSkillDrop', dropSkillFiles)
