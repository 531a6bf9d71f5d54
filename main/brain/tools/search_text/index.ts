import * as z from 'zod'

import { files as words } from '../../words/files.ts'
import { defineFileTool } from '../fileTool.ts'
import { pathText } from '../pathText.ts'

export const tools = {
  search_text: defineFileTool({
    group: 'files',
    description: 'Search the lines of the text files below a folder, or of one file, for a regular expression. include is a pattern for the names of the files, matchNames also finds files by name. Files that Git ignores are left out.',
    schema: z.strictObject({
      query: z.string().min(1).max(500),
      path: pathText.default('.'),
      include: z.string().min(1).max(500).optional(),
      caseSensitive: z.boolean().optional(),
      matchNames: z.boolean().optional(),
      skipHardLinks: z.boolean().optional(),
    }),
    policy: { category: 'read_file', operation: 'read', wants: ({ path }) => ({ reads: [path] }) },
    attributes: { readOnly: true },
    parallel: true,
  }, async (files, input) => {
    const { path, matches, truncated } = await files.searchText(input)
    const found = [...Map.groupBy(matches, ({ file }) => file)].map(([file, lines]) =>
      [file, ...lines.filter(({ name }) => !name).map(({ line, text }) => `  ${line}: ${text.trimEnd()}`)].join('\n'))
    return [`In ${path}:`, ...(found.length > 0 ? found : ['[nothing found]']), ...(truncated ? [`[${words.truncated[truncated]}]`] : [])].join('\n')
  }),
}
