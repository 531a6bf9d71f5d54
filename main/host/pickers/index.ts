/*
 * Has the person pick a folder or a file through the interface, and passes a picked folder through
 * selectedFolder before the brain gets its path.
 */
import { answerHost } from '../host.ts'
import { selectedFolder } from '../opening/allowedFile.ts'
import { pick } from './pick.ts'

export const methods = answerHost<'pickers'>((host) => ({
  'host.pickFolder': async ({ create, ...options } = {}) => {
    const path = await pick(host, { ...options, kind: create ? 'folder-create' : 'folder' })
    // Null means there is no path to check, so it is handed on as it is.
    return path === null ? null : selectedFolder(path, true)
  },
  'host.pickFile': (options) => pick(host, { ...options, kind: 'file' }),
}))
