import { answerHost } from '../host.ts'

export const methods = answerHost<'updates'>(() => ({
  /** Updates come with the package manager, whose way to the network is its own. */
  'host.updates.proxy': () => null,
}))
