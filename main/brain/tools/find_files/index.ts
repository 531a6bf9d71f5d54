/*
 * Finds files by name and answers with plain lines: the folder searched, the names below it, and a
 * note if the list was cut. The permission check sees the same path that the search then uses.
 */
import * as z from 'zod'

import { files as words } from '../../words/files.ts'
import { defineFileTool } from '../fileTool.ts'
import { pathText } from '../pathText.ts'

export const tools = {
  find_files: defineFileTool({
    group: 'files',
    description: 'Find files by name below a folder. The pattern is a part of the name, or a glob such as *.ts or src/**/*.test.ts. Files that Git ignores are left out.',
    schema: z.strictObject({
      pattern: z.string().min(1).max(500),
      path: pathText.default('.'),
    }),
    policy: { category: 'list_dir', operation: 'read', wants: ({ path }) => ({ reads: [path] }) },
    attributes: { readOnly: true },
    parallel: true,
  }, async (files, input) => {
    const { path, files: found, truncated } = await files.findFiles(input)
    const names = found.map(({ name }) => name)
    // An empty result still gets a line, so the model can tell it from a failure. The value of
    // truncated picks the wording for why the list stops.
    return [`In ${path}:`, ...(names.length > 0 ? names : ['[nothing found]']), ...(truncated ? [`[${words.truncated[truncated]}]`] : [])].join('\n')
  }),
}
