/*
 * Lists the source files below a folder, each with the names at the outermost level of its
 * outline.
 */
import * as z from 'zod'

import { join } from 'node:path'

import { CODE_FILES } from '#platform/code/symbols.ts'

import { defineCodeTool } from '../codeTool.ts'
import { pathText } from '../pathText.ts'

export const tools = {
  code_map: defineCodeTool({
    description: 'Get an overview of the source files below a folder: what each of them defines.',
    schema: z.strictObject({ path: pathText.default('.') }),
  }, async (files, { path }, outline) => {
    const found = await files.findFiles({ path, pattern: CODE_FILES })
    // The outlines are made side by side, yet the lines keep the order of the files found.
    const lines = await Promise.all(found.files.map(async ({ name }) => {
      // The names are relative to the folder found, hence the join. A file without an outline
      // keeps its line, with no names.
      const symbols = (await outline(join(found.path, name))) ?? []
      return `${name}: ${symbols.filter(({ depth }) => depth === 0).map((symbol) => symbol.name).join(', ')}`
    }))
    return [`In ${found.path}:`, ...(lines.length > 0 ? lines : ['[no source files]']), ...(found.truncated ? ['[There are more: look at a smaller folder.]'] : [])].join('\n')
  }),
}
