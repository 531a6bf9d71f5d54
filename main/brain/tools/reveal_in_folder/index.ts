import { dirname } from 'node:path'

import * as z from 'zod'

import { files as words } from '../../words/files.ts'
import { pathText } from '../pathText.ts'
import { defineTool } from '../tool.ts'

export const tools = {
  reveal_in_folder: defineTool({
    group: 'files',
    description: 'Show a file or folder to the person in their file manager.',
    schema: z.strictObject({ path: pathText }),
    policy: { category: 'read_file', operation: 'reveal', wants: ({ path }) => ({ reads: [path] }) },
    attributes: { readOnly: true },
  }, ({ host }) => async ({ path: wanted }, { leave, signal }) => {
    const path = await leave.path(wanted)
    await host.revealPath({ path, allowedRoots: [dirname(path)] }, signal)
    return words.revealed
  }),
}
