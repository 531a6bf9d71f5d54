/*
 * Looks up a foreground command by its key and promotes it, both through the foreground part of
 * the commands service.
 */
import { services as commandsOf } from '../../services/commands/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { foreground } = commandsOf(brain)
  return {
    'foregroundCommands.get': (key) => foreground.get(key),
    'foregroundCommands.promote': (key) => {
      foreground.promote(key)
      return { ok: true }
    },
  }
})
