/*
 * Passes calls on to the health service, and to the command service for the pause and recheck of
 * leftovers. The services are asked for at each call, not when the table is made.
 */
import { services as commandsOf } from '../../services/commands/index.ts'
import { services as healthOf } from '../../services/health/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'runtime.health.get': () => healthOf(brain).state,
  'runtime.forceRelease': ({ botId }) => healthOf(brain).release(botId),
  'runtime.commands.get': () => commandsOf(brain).leftovers.pause,
  'runtime.commands.recheck': () => commandsOf(brain).leftovers.recheck(),
}))
