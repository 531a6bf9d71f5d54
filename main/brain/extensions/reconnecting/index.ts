import { defineExtension } from '../extension.ts'

/** Shows that a model server is being asked again. */
export const extensions = defineExtension((api, _, { outlet }) => {
  api.on('request_retry', ({ retry }) => outlet.running(retry && { reconnecting: retry }))
})
