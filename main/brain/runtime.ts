import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { createPeer } from '#contract/rpc/peer.ts'
import { BackgroundPreferencesSchema } from '#contract/wire/preferences.ts'
import { StoredRecord } from '#store/settings/records.ts'
import { openStore, type Store } from '#store/store.ts'

import { logFault } from '../log/fault.ts'
import { Activity } from './activity.ts'
import type { Brain, Service } from './brain.ts'
import { scheduleWarmUp } from './engine/warmUp.ts'
import { changesInbox } from './inboxChanges.ts'
import { serveMethods } from './methods/serve.ts'
import type { BrainRuntime, RuntimeInput } from './process/runtime.types.ts'
import * as registry from './registry.generated.ts'
import { Services } from './services/services.ts'
import type { Tools } from './tools/tool.ts'

/** What the brain is made of, besides its engine. */
export interface Parts extends Pick<Brain, 'extensions'> {
  /** By folder. */
  readonly tools: Readonly<Record<string, Tools>>
  readonly services: Readonly<Record<string, Service>>
}

/** Opens the store, settles what an earlier process left unfinished, and answers every business method from then on. */
export async function startDesktopBrain(input: RuntimeInput, parts: Parts = registry): Promise<BrainRuntime> {
  input.startupProgress('database')
  const store = openStore(input.dataDir, (text) => input.redactor.redact(text), (entry) => input.logger.warn(entry))
  try {
    return start(input, store, parts)
  } catch (error) {
    store.close()
    throw error
  }
}

function start(input: RuntimeInput, store: Store, { extensions, ...found }: Parts): BrainRuntime {
  const { host, logger, redactor, dataDir, dataDirDisplayPath, resourcesDir, version, platform, dev } = input
  const stopping = new AbortController()
  const services = new Services(found.services, input)
  const activity = new Activity(input.interactiveAttached, (error) => logFault(input, { module: 'brain', event: 'listener_failed' }, error))
  activity.setTerminalPath(input.terminalPath ?? [])
  const peer = createPeer(input.port, {
    methods: Methods,
    events: Events,
    onError: ({ method, stage, issues = [] }) => {
      if (stage !== 'handler') logger.warn({ module: 'brain', event: 'rpc_validation_failed', method, stage, issues })
    },
  })
  const brain: Brain = {
    host, logger, redactor, dataDir, dataDirDisplayPath, resourcesDir, version, platform, dev, store, extensions, activity,
    tools: Object.assign({}, ...Object.values(found.tools)),
    stopping: stopping.signal,
    requestSource: () => input.requestSource(),
    emit: (event, payload) => {
      peer.emit(event, payload)
      if (changesInbox.has(event)) peer.emit('inbox.changed', {})
    },
    onStop: (finish) => services.onStop(finish),
  }
  const preferences = new StoredRecord(store, 'background:preferences', BackgroundPreferencesSchema)

  input.startupProgress('runtime')
  store.recover()
  ensureMainBot(store)
  services.startFirst(brain)
  serveMethods(peer, brain)
  const cancelWarmUp = scheduleWarmUp(brain)
  void services.startOthers(brain).then(() => {
    // Signals that nobody takes would fill their queue, and a full one ends the brain.
    if (!stopping.signal.aborted) host.routines.onControl(() => {})
  })

  return {
    updateTerminalPath: (path) => activity.setTerminalPath(path),
    backgroundSleep: (control) => activity.judgeSleep(control),
    desktopClient: async (isAttached) => activity.setClient(isAttached),
    backgroundPreferences: async (changed) => {
      if (changed) preferences.set(changed)
      return preferences.get() ?? BackgroundPreferencesSchema.parse({})
    },
    backgroundActivity: () => true,
    navigate: (target) => peer.emit('ui.navigate', target),
    quietForMs: () => activity.quietForMs(),
    markPhase: (phase) => logger.info({ module: 'brain', event: 'phase', phase }),
    async stop() {
      cancelWarmUp()
      stopping.abort()
      await services.stop()
      peer.dispose()
      store.close()
    },
  }
}

function ensureMainBot(store: Store): void {
  if (store.bots.getMain()) return
  store.database.transaction(() => store.topics.ensureDm(store.bots.ensureMainBot().id))
}
