/*
 * Hands connector requests on: a confirmation goes to confirmCommand with the request's signal,
 * and the other five go to what importHost gives for this host. Materializing and releasing answer
 * null, and only once their work has ended.
 */
import { answerHost } from '../host.ts'
import { confirmCommand } from './confirmCommand.ts'
import { importHost } from './importHost.ts'

export const methods = answerHost<'connectors'>((host) => ({
  'host.connectors.confirm': (request, { signal }) => confirmCommand(host, request, signal),
  'host.connectors.pick': ({ kind }) => importHost(host).pick(kind),
  'host.connectors.adopt': ({ path, temporary }) => importHost(host).adopt(path, temporary),
  'host.connectors.read': ({ selectionId, installationId }) => importHost(host).read(selectionId, installationId),
  'host.connectors.materialize': async (order) => {
    await importHost(host).materialize(order)
    return null
  },
  'host.connectors.release': async ({ selectionId }) => {
    await importHost(host).release(selectionId)
    return null
  },
}))
