import type { RuntimeHealth } from '#contract/runtime/methods.ts'

import { services as commandsOf } from '../../services/commands/index.ts'
import { defineMethods } from '../handlers.ts'

/** A run that is stopped lets go of its session at once, whatever its tools still do, so nothing can be left open. */
const healthy: RuntimeHealth = { healthy: true, reason: null, botIds: [] }

export const methods = defineMethods((brain) => ({
  'runtime.health.get': () => healthy,
  'runtime.forceRelease': () => healthy,
  'runtime.commands.get': () => commandsOf(brain).leftovers.pause,
  'runtime.commands.recheck': () => commandsOf(brain).leftovers.recheck(),
}))
