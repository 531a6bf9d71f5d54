import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { createPeer } from '#contract/rpc/peer.ts'
import { BackgroundPreferencesSchema } from '#contract/wire/preferences.ts'
import { StoredRecord } from '#store/settings/records.ts'
import { openStore, type Store } from '#store/store.ts'

import type { Brain } from './brain.ts'
import { runs as runsOf } from './engine/runs.ts'
import { scheduleWarmUp } from './engine/warmUp.ts'
import { serveMethods } from './methods/serve.ts'
import type { BrainRuntime, RuntimeInput } from './process/runtime.types.ts'
import { services } from './registry.generated.ts'

/** Opens the store, settles what an earlier process left unfinished, and answers every business method from then on. */
export async function startDesktopBrain(input: RuntimeInput): Promise<BrainRuntime> {
  input.startupProgress('database')
  const store = openStore(input.dataDir, (text) => input.redactor.redact(text))
  try {
    return start(input, store)
  } catch (error) {
    store.close()
    throw error
  }
}

function start(input: RuntimeInput, store: Store): BrainRuntime {
  const { host, logger, redactor, dataDir, dataDirDisplayPath, resourcesDir, version, platform, dev } = input
  const stopping = new AbortController()
  const finishers: (() => Promise<void>)[] = []
  const peer = createPeer(input.port, { methods: Methods, events: Events })
  const brain: Brain = {
    host, logger, redactor, dataDir, dataDirDisplayPath, resourcesDir, version, platform, dev, store,
    stopping: stopping.signal,
    requestSource: () => input.requestSource(),
    emit: (event, payload) => peer.emit(event, payload),
    onStop: (finish) => void finishers.push(finish),
  }
  const runs = runsOf(brain)
  const preferences = new StoredRecord(store, 'background:preferences', BackgroundPreferencesSchema)

  input.startupProgress('runtime')
  runs.recover()
  ensureMainBot(store)
  for (const service of Object.values(services)) service(brain)
  serveMethods(peer, brain)
  const cancelWarmUp = scheduleWarmUp(brain)
  // Nothing runs on a schedule yet, but signals that nobody takes would fill their queue, and a full one ends the brain.
  host.routines.onControl(() => {})

  return {
    // Nothing that the brain runs looks for programs yet.
    updateTerminalPath: () => {},
    backgroundSleep: async () => ({
      report: { phase: 'working', plan: null, idleSince: null, canSleep: false, blockers: ['unavailable'] },
    }),
    desktopClient: async () => {},
    backgroundPreferences: async (changed) => {
      if (changed) preferences.set(changed)
      return preferences.get() ?? BackgroundPreferencesSchema.parse({})
    },
    backgroundActivity: () => true,
    navigate: (target) => peer.emit('ui.navigate', target),
    quietForMs: () => runs.quietForMs(),
    markPhase: (phase) => logger.info({ module: 'brain', event: 'phase', phase }),
    async stop() {
      cancelWarmUp()
      stopping.abort()
      try {
        await Promise.all(finishers.map((finish) => finish()))
      } finally {
        peer.dispose()
        store.close()
      }
    },
  }
}

function ensureMainBot(store: Store): void {
  if (store.bots.getMain()) return
  store.database.transaction(() => store.topics.ensureDm(store.bots.ensureMainBot().id))
}
