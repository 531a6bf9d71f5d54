/*
 * Lets the model change files by a patch, which is parsed before any work is done: in the schema,
 * so that a patch that can't be read is refused with the parser's own message, and in `wants`, to
 * name the paths that it writes. `applyPatch` then makes the changes, and the answer has one line
 * for each.
 */
import * as z from 'zod'

import { parsePatch, patchedPaths } from '#platform/files/patch.ts'

import { defineFileTool } from '../fileTool.ts'

export const tools = {
  apply_patch: defineFileTool({
    group: 'files',
    description: 'Change several files at once by a patch: a unified diff, or sections between "*** Begin Patch" and "*** End Patch". If it doesn\'t fit one of the files, none is changed.',
    schema: z.strictObject({
      patch: z.string().min(1).max(1024 * 1024).superRefine((patch, context) => {
        const fault = faultOf(patch)
        if (fault !== undefined) context.addIssue(fault)
      }),
    }),
    policy: { category: 'write_file', operation: 'write', wants: ({ patch }) => ({ writes: patchedPaths(parsePatch(patch)) }) },
    attributes: { readOnly: false },
  }, async (files, input) => {
    const changed = await files.applyPatch(input)
    return changed.map(({ path, bytes, deleted }) => (deleted ? `Removed ${path}.` : `Wrote ${path} (${bytes} bytes).`)).join('\n')
  }),
}

/** Told before anybody is asked for permission. */
function faultOf(patch: string): string | undefined {
  // Looks at the text alone, so a patch that parses can still fail to fit the files later.
  try {
    parsePatch(patch)
    return undefined
  } catch (error) {
    return error instanceof Error ? error.message : String(error)
  }
}
