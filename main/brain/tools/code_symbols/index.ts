/*
 * Searches definitions by a part of their name, and says so when nothing was found or the search
 * was cut short.
 */
import * as z from 'zod'

import { findDefinitions } from '../findDefinitions.ts'
import { defineCodeTool } from '../codeTool.ts'
import { pathText } from '../pathText.ts'

export const tools = {
  code_symbols: defineCodeTool({
    description: 'Find where classes, functions and the like are defined below a folder, by a part of their name.',
    schema: z.strictObject({ query: z.string().min(1).max(200), path: pathText.default('.') }),
  }, async (files, { query, path }, outline) => {
    const wanted = query.toLowerCase()
    // Case is ignored in both steps, the text search and the names: `Tool` finds `defineCodeTool`,
    // as "definecodetool" contains "tool".
    const { definitions, isWhole } = await findDefinitions(files, { path, text: query, caseSensitive: false }, outline, (name) => name.toLowerCase().includes(wanted))
    return [...definitions, ...(definitions.length > 0 ? [] : ['[nothing found]']), ...(isWhole ? [] : ['[There may be more: look in a smaller folder.]'])].join('\n')
  }),
}
