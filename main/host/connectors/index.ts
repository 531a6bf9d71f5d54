import { answerHost } from '../host.ts'
import { confirmCommand } from './confirmCommand.ts'

export const methods = answerHost<'connectors'>((host) => ({
  'host.connectors.confirm': (request, { signal }) => confirmCommand(host, request, signal),
}))
