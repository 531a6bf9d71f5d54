import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { TRANSFER_LIMIT } from '#contract/memory/upkeepMethods.ts'
import { openFile } from '#platform/files/openFile.ts'

import { services as workOf } from '../../services/memoryWork/index.ts'
import { defineMethods } from '../handlers.ts'

const ok = { ok: true } as const

async function readText(path: string): Promise<string> {
  await using file = await openFile(path)
  const { size } = await file.stat()
  if (size > TRANSFER_LIMIT) throw new RpcError(RpcErrorCodes.invalidParams, 'memory_import_limit')
  return file.readFile('utf8')
}

export const methods = defineMethods((brain) => ({
  'memory.pickImport': async (_params, { signal }) => {
    const path = await brain.host.pickFile(signal, { filters: [{ name: 'Markdown', extensions: ['md'] }] })
    return path === null ? null : readText(path)
  },
  'memory.dream.last': () => workOf(brain).dreams.last(),
  'memory.dream.run': () => workOf(brain).dreams.run(),
  'memory.dream.changes': ({ id }) => workOf(brain).dreams.changes(id),
  'memory.dream.undo': ({ id }) => {
    workOf(brain).dreams.undo(id)
    return ok
  },
  'memory.sortIntoPlace': ({ runId }) => workOf(brain).sorting.start(runId),
  'memory.cancelSortIntoPlace': async ({ runId }) => {
    await workOf(brain).sorting.cancel(runId)
    return ok
  },
}))
