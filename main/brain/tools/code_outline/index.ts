/*
 * Shows the outline of one file, two spaces deeper for each level. No outline at all means that
 * the file can't be read as code; an empty one gives `[No names]`.
 */
import * as z from 'zod'

import { defineCodeTool } from '../codeTool.ts'
import { pathText } from '../pathText.ts'

export const tools = {
  code_outline: defineCodeTool({
    description: 'List the classes, functions and other names that a source file defines, with their lines.',
    schema: z.strictObject({ path: pathText }),
  }, async (_, { path }, outline) => {
    const symbols = await outline(path)
    if (!symbols) return '[Not code in a language that can be read here]'
    return symbols.map(({ name, kind, line, endLine, depth }) => `${'  '.repeat(depth)}${kind} ${name}  ${line}-${endLine}`).join('\n') || '[No names]'
  }),
}
