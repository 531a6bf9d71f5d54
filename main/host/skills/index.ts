/*
 * Opens the picker for a skill import, and hands a drop to the interface unless the host is
 * closing.
 */
import { answerHost } from '../host.ts'
import { pick } from '../pickers/pick.ts'

export const methods = answerHost<'skills'>((host) => ({
  'host.skills.pickFile': () => pick(host, { kind: 'skill-import' }),
  'host.skills.takeDrop': async (drop) => {
    host.closing.throwIfAborted()
    return host.gui('gui.skills.takeDrop', drop)
  },
}))
