/*
 * Lists a folder as text, one entry to a line under the resolved path. An empty folder and a cut
 * list each get a line of their own, so the model doesn't take either for the full story.
 */
import * as z from 'zod'

import { defineFileTool } from '../fileTool.ts'
import { pathText } from '../pathText.ts'

export const tools = {
  list_dir: defineFileTool({
    group: 'files',
    description: 'List a folder: its files with their sizes in bytes and the times of their last changes, and its folders, down to the given depth.',
    schema: z.strictObject({
      path: pathText.default('.'),
      depth: z.int().min(1).max(3).optional(),
    }),
    policy: { category: 'list_dir', operation: 'read', wants: ({ path }) => ({ reads: [path] }) },
    attributes: { readOnly: true },
    parallel: true,
  }, async (files, input) => {
    const { path, entries, truncated } = await files.listDir(input)
    const lines = entries.map(({ name, type, size, modifiedAt }) => {
      if (type === 'directory') return `${name}/`
      // Sixteen characters of an ISO time reach to the minute. Links show neither size nor time,
      // and folders are told by their slash.
      return type === 'symlink' ? `${name} (link)` : `${name}  ${size}  ${modifiedAt.slice(0, 16)}`
    })
    return [`${path}:`, ...(lines.length > 0 ? lines : ['[empty]']), ...(truncated ? ['[There are more.]'] : [])].join('\n')
  }),
}
