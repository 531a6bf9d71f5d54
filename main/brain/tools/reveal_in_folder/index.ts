import { dirname } from 'node:path'

import * as z from 'zod'

import { MAX_PATH_LENGTH } from '#contract/common/path.ts'

import { files as words } from '../../words/files.ts'
import { defineTool } from '../tool.ts'

export const tools = {
  reveal_in_folder: defineTool({
    group: 'files',
    description: 'Show a file or folder to the person in their file manager.',
    schema: z.strictObject({ path: z.string().min(1).max(MAX_PATH_LENGTH) }),
    policy: { category: 'read_file', operation: 'reveal', wants: ({ path }) => ({ reads: [path] }) },
    attributes: { readOnly: true },
  }, ({ host }) => async ({ path: wanted }, { leave, signal }) => {
    const path = await leave.path(wanted)
    await host.revealPath({ path, allowedRoots: [dirname(path)] }, signal)
    return words.revealed
  }),
}
