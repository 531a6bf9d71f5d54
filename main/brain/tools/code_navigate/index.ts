/*
 * Gives two lists for an exact name: where it is defined, and the lines that have it as a whole
 * word.
 */
import * as z from 'zod'

import { defineCodeTool } from '../codeTool.ts'
import { findDefinitions } from '../findDefinitions.ts'
import { pathText } from '../pathText.ts'

export const tools = {
  code_navigate: defineCodeTool({
    description: 'Find where a name is defined below a folder, and the lines of source files that use it. Names are compared by their text, so others of the same name are among them.',
    schema: z.strictObject({ symbol: z.string().min(1).max(200), path: pathText.default('.') }),
  }, async (files, { symbol, path }, outline) => {
    // Compares the last part of a qualified name: `Foo::bar` and `Foo.bar` both count for `bar`.
    const { definitions, matches, isWhole } = await findDefinitions(files, { path, text: symbol, caseSensitive: true }, outline, (name) => name.split(/::|\./).at(-1) === symbol)
    // The search also finds parts of words. For `run`, the line `brain.run(x)` splits into brain,
    // run and x and stays, while `runs` is dropped.
    const uses = matches.filter(({ text }) => text.split(/[^\p{L}\p{N}_$]+/u).includes(symbol)).map(({ file, line, text }) => `${file}:${line}  ${text.trim()}`)
    return ['Defined:', ...(definitions.length > 0 ? definitions : ['[not here]']), 'Lines with it:', ...(uses.length > 0 ? uses : ['[none]']), ...(isWhole ? [] : ['[There are more: look in a smaller folder.]'])].join('\n')
  }),
}
