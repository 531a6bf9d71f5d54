import { useEffect, useMemo } from 'react'

import type { Approval } from '#contract/approvals/approval.ts'
import type { Events } from '#contract/events.ts'
import type { Payload } from '#contract/rpc/tables.ts'
import type { ToolStatus } from '#contract/tools/toolCall.ts'

import { type BrainPeer, useRpc } from '../base/rpc.ts'
import { Store } from '../base/stores/store.ts'
import { Requests } from './requests.ts'

type ToolEvent = Payload<Events, 'chat.tool'>
type ActivityEvent = Payload<Events, 'chat.activity'>

/** A step of a running reply, with the end of what it has put out so far. */
export interface LiveToolStep extends Omit<ToolEvent, 'phase' | 'output' | 'exitCode' | 'durationMs' | 'status'> {
  status: ToolStatus
  exitCode: number | null
  durationMs: number | null
  output: string
}

/** What a running reply does, and since when by this computer's clock. */
export type RunActivity = Exclude<ActivityEvent, { phase: 'clear' }> & { startedAt: number }

export interface LocalActivityState {
  /** What the Bot asked for, answered or not. */
  approvals: readonly Approval[]
  /** What it asked for could not be read. */
  error?: boolean
  tools: readonly LiveToolStep[]
  /** That of the reply that began last. */
  runActivity?: RunActivity | undefined
}

const noActivity: LocalActivityState = { approvals: [], tools: [] }

const MAX_ENTRIES = 500
const MAX_OUTPUT = 64_000
const OUTPUT_MS = 100

/** What one Bot is doing right now. Steps that did not change stay the same objects. */
export class LocalActivity extends Store<LocalActivityState> {
  readonly #peer: BrainPeer
  readonly #botId: string
  readonly #tools = new Map<string, LiveToolStep>()
  readonly #runActivities = new Map<string, RunActivity>()
  readonly #requests: Requests
  #timer: number | undefined

  constructor(peer: BrainPeer, botId: string) {
    super(noActivity)
    this.#peer = peer
    this.#botId = botId
    this.#requests = new Requests(peer, botId, (error) => this.patch({ approvals: this.#requests.all, error }))
  }

  /** Reads again what waits for the person's answer. */
  get refresh(): () => Promise<void> {
    return this.#requests.refresh
  }

  /** Follows the Bot until the returned function is called. */
  readonly start = (): (() => void) => {
    const peer = this.#peer
    const subscriptions = [
      this.#requests.start(),
      peer.on('chat.tool', (event) => this.#receiveTool(event)),
      peer.on('chat.activity', (event) => this.#receiveRunActivity(event)),
      peer.on('chat.done', ({ runId }) => this.#endRun(runId)),
      peer.on('chat.error', ({ runId }) => this.#endRun(runId)),
      peer.on('chat.status', ({ botId, state, runId }) => {
        if (botId === this.#botId && state === 'idle' && runId) this.#endRun(runId)
      }),
    ]
    return () => {
      clearTimeout(this.#timer)
      this.#timer = undefined
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }

  #receiveTool(event: ToolEvent): void {
    if (event.botId !== this.#botId) return
    const { phase, output = '', exitCode, durationMs, status, waitingFor, ...description } = event
    const key = `${event.messageId} ${event.toolCallId}`
    const known = this.#tools.get(key)
    this.#tools.set(key, {
      ...known,
      ...description,
      status: status ?? (phase === 'end' ? (exitCode ? 'error' : 'done') : 'running'),
      exitCode: exitCode ?? known?.exitCode ?? null,
      durationMs: durationMs ?? known?.durationMs ?? null,
      output: ((known?.output ?? '') + output).slice(-MAX_OUTPUT),
      // Whoever goes on waits no longer.
      waitingFor: phase === 'start' ? waitingFor : undefined,
    })
    if (this.#tools.size > MAX_ENTRIES) {
      const over = [...this.#tools].find(([, step]) => step.status !== 'running' && step.status !== 'pending')
      if (over) this.#tools.delete(over[0])
    }
    // Output comes many times a second.
    if (phase === 'output') this.#timer ??= window.setTimeout(() => this.#publish(), OUTPUT_MS)
    else this.#publish()
  }

  #receiveRunActivity(event: ActivityEvent): void {
    if (event.botId !== this.#botId) return
    const known = this.#runActivities.get(event.messageId)
    if (event.phase === 'clear') {
      if (known?.runId !== event.runId) return
      this.#runActivities.delete(event.messageId)
    } else {
      const goesOn = known?.runId === event.runId && known.phase === event.phase && toolOf(known) === toolOf(event)
      this.#runActivities.set(event.messageId, { ...event, startedAt: goesOn ? known.startedAt : Date.now() })
      const [oldest] = this.#runActivities.keys()
      if (this.#runActivities.size > MAX_ENTRIES && oldest !== undefined) this.#runActivities.delete(oldest)
    }
    this.#publish()
  }

  #endRun(runId: string): void {
    const ended = [...this.#runActivities].filter(([, activity]) => activity.runId === runId)
    for (const [messageId] of ended) this.#runActivities.delete(messageId)
    if (ended.length > 0) this.#publish()
  }

  #publish(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.patch({ tools: [...this.#tools.values()], runActivity: [...this.#runActivities.values()].at(-1) })
  }
}

const toolOf = (activity: ActivityEvent): string | undefined => ('tool' in activity ? activity.tool : undefined)

/** Follows a Bot for as long as the component is there; nothing without a brain. */
export function useLocalActivity(botId: string): LocalActivity | undefined {
  const { peer } = useRpc()
  const activity = useMemo(() => peer && new LocalActivity(peer, botId), [peer, botId])
  useEffect(() => activity?.start(), [activity])
  return activity
}
