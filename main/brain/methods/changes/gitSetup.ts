/*
 * Passes the questions for Git's status and its installation to the setup service.
 */
import { services as gitSetupOf } from '../../services/gitSetup/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'changes.gitStatus': () => gitSetupOf(brain).status(),
  'changes.gitInstall': () => gitSetupOf(brain).install(),
}))
