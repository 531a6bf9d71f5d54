import { createHash } from 'node:crypto'
import { basename } from 'node:path'

import type { AutoCheckSettings } from '#contract/execution/autoCheck.ts'
import type { FolderChecks } from '#contract/execution/autoCheckMethods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { realTarget } from '#platform/base/realTarget.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import { checks as words } from '../../words/checks.ts'
import { scopeOf } from '../execution/plans.ts'
import { services as factsOf } from '../facts/index.ts'
import { services as noticesOf } from '../notices/index.ts'
import { homeFolder } from '../workplace/selectedFolders.ts'

type Topic = Pick<FolderChecks, 'botId' | 'conversationId'>
type Reason = 'autocheck_on' | 'autocheck_off' | 'autocheck_rounds' | 'command_saved' | 'proposal_accepted' | 'command_skipped' | 'command_forgotten' | 'proposal_declined'

/** What is to check the work of a run. */
export interface Plan {
  readonly commands: readonly string[]
  readonly maxRounds: number
}

/** Which commands check what Bots change, and whether they do. */
export class AutoChecks {
  readonly #brain: Brain
  /** Conversations whose client checks by itself. */
  readonly #off = new Set<string>()

  constructor(brain: Brain) {
    this.#brain = brain
    const notices = noticesOf(brain)
    for (const notice of brain.store.notices.runningChecks()) if (notice.kind === 'auto_check') notices.tell({ ...notice, status: 'stopped' })
    factsOf(brain).addBlock('checks', async (run) => {
      const plan = await this.planFor(run)
      if (plan) return words.known(plan.commands)
      return (await this.needsProposal(run)) ? words.unknown : ''
    })
  }

  settings(botId: string): AutoCheckSettings {
    const settings = this.#brain.store.botAutoCheck.get(botId)
    if (!settings) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
    return settings
  }

  change(botId: string, change: { enabled?: boolean | undefined; rounds?: number | undefined }): AutoCheckSettings {
    const before = this.settings(botId)
    const { enabled, rounds } = change
    this.#brain.store.botAutoCheck.set(botId, { ...(enabled !== undefined && { enabled }), ...(rounds !== undefined && { rounds }) })
    if (enabled !== undefined && enabled !== before.enabled) this.#record(botId, enabled ? 'autocheck_on' : 'autocheck_off')
    if (rounds !== undefined && rounds !== before.rounds) this.#record(botId, 'autocheck_rounds')
    this.#brain.emit('autoCheck.changed', { botId, reason: 'settings' })
    return this.settings(botId)
  }

  switchConversation(conversationId: string, isOn: boolean): void {
    if (isOn) this.#off.delete(conversationId)
    else this.#off.add(conversationId)
  }

  async folder({ botId, conversationId }: Topic): Promise<FolderChecks> {
    const path = await this.#pathOf({ botId, conversationId })
    if (path === undefined) return { botId, conversationId, folder: null, commands: null }
    const home = path === await realTarget(homeFolder(this.#brain.dataDir, botId))
    return { botId, conversationId, folder: { name: (basename(path) || path).slice(0, 400), path, home }, commands: this.#brain.store.folderChecks.get(path) }
  }

  async setFolder(topic: Topic, commands: readonly string[] | null, reason: Reason = reasonOf(commands)): Promise<FolderChecks> {
    const path = await this.#pathOf(topic)
    if (path === undefined) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_folder')
    const { folderChecks } = this.#brain.store
    if (commands) folderChecks.set(path, path, [...commands])
    else folderChecks.forget(path)
    this.#record(topic.botId, reason, topic.conversationId)
    this.#brain.emit('autoCheck.changed', { botId: topic.botId, reason: 'folder' })
    return this.folder(topic)
  }

  /** Asks the person about commands that a Bot thinks right. */
  async propose(run: RunContext, commands: readonly string[], note: string | undefined): Promise<void> {
    const scope = scopeOf(run)
    const { folder } = await this.folder(scope)
    if (!folder) throw new Error(words.noFolder)
    noticesOf(this.#brain).tell({
      ...scope, id: proposalId(run.id, folder.path), runId: run.id, createdAt: new Date().toISOString(), kind: 'auto_check_proposal', status: 'pending',
      commands: [...commands], folderName: nameOf(folder), ...(note && { note: this.#brain.store.redact(note).slice(0, 500) }),
    })
  }

  /** Each proposal is answered once, and for the folder that it was made for. Who declines it wants no checks there. */
  async resolve(noticeId: string, isAccepted: boolean, changed: readonly string[] | undefined): Promise<void> {
    const { store } = this.#brain
    const closed = new RpcError(RpcErrorCodes.busy, 'autocheck_proposal_closed')
    const proposed = store.notices.get(noticeId)
    if (proposed?.kind !== 'auto_check_proposal') throw closed
    const { folder } = await this.folder(proposed)
    const notice = store.notices.get(noticeId)
    if (notice?.kind !== 'auto_check_proposal' || notice.status !== 'pending' || !folder || proposalId(notice.runId, folder.path) !== notice.id) throw closed
    const commands = isAccepted ? [...(changed ?? notice.commands)] : notice.commands
    noticesOf(this.#brain).tell({ ...notice, commands, status: isAccepted ? 'accepted' : 'declined' })
    await this.setFolder(notice, isAccepted ? commands : [], isAccepted ? 'proposal_accepted' : 'proposal_declined')
  }

  /** Whether the Bot is to propose commands: nobody has decided yet, and no earlier proposal waits. */
  async needsProposal(run: RunContext): Promise<boolean> {
    if (!this.#isOnFor(run)) return false
    const scope = scopeOf(run)
    const { folder, commands } = await this.folder(scope)
    if (!folder || commands !== null) return false
    const latest = this.#brain.store.notices.list(scope.conversationId, { limit: 50 })
    return !latest.some((notice) => notice.kind === 'auto_check_proposal' && notice.status === 'pending' && notice.id === proposalId(notice.runId, folder.path))
  }

  async planFor(run: RunContext): Promise<Plan | undefined> {
    if (!this.#isOnFor(run)) return undefined
    const { commands } = await this.folder(scopeOf(run))
    return commands?.length ? { commands, maxRounds: this.settings(run.request.bot.id).rounds } : undefined
  }

  /** Whoever handed a task on has its work checked with its own. */
  #isOnFor(run: RunContext): boolean {
    const { store } = this.#brain
    const { kind, bot, topicId } = run.request
    return kind !== 'subtask' && !this.#off.has(topicId) && store.botAutoCheck.get(bot.id)?.enabled === true && store.executionSettings.forRuns(scopeOf(run)).mode !== 'plan'
  }

  /** Real, so that all ways to a folder lead to the same commands. */
  async #pathOf({ botId, conversationId }: Topic): Promise<string | undefined> {
    if (!this.#brain.store.topics.get(conversationId)) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_topic')
    try {
      return await realTarget(workplaceOf(this.#brain, { bot: { id: botId }, topicId: conversationId }).primary)
    } catch {
      // It is on another computer, or was moved away.
      return undefined
    }
  }

  #record(botId: string, reasonCode: Reason, conversationId?: string): void {
    this.#brain.store.audit.append({ botId, kind: 'autocheck.changed', detail: { reasonCode, ...(conversationId && { conversationId }) } })
  }
}

/** A card shows no path, yet its answer is for the very folder that it was made for. */
function proposalId(runId: string, path: string): string {
  const digits = createHash('sha256').update(JSON.stringify([runId, path])).digest('hex')
  return [digits.slice(0, 8), digits.slice(8, 12), `4${digits.slice(12, 15)}`, `a${digits.slice(15, 18)}`, digits.slice(18, 30)].join('-')
}

/** Cards name a Bot's own folder by the Bot. */
const nameOf = ({ name, home }: NonNullable<FolderChecks['folder']>): string => (home ? '' : name)

const reasonOf = (commands: readonly string[] | null): Reason => (commands === null ? 'command_forgotten' : commands.length === 0 ? 'command_skipped' : 'command_saved')
