/*
 * Gives the model exact text replacement in one file. A single old and new pair and the edits list
 * are merged into one array and handed over in one editFile call, whose diff becomes the answer.
 */
import * as z from 'zod'

import { defineFileTool } from '../fileTool.ts'
import { parseJsonTextArguments } from '../parseJsonTextArguments.ts'
import { pathText } from '../pathText.ts'

/**
 * Shared by both forms, so that a single edit and a listed one take the same fields.
 */
const edit = { old: z.string(), new: z.string(), replaceAll: z.boolean().optional() }

export const tools = {
  edit_file: defineFileTool({
    group: 'files',
    description: 'Replace text in a file: old, exactly as the file has it and with enough around it to occur only once, by new. Several edits of one file go together in edits, each with what the file says before all of them.',
    schema: z.strictObject({
      path: pathText,
      old: edit.old.optional(),
      new: edit.new.optional(),
      replaceAll: edit.replaceAll,
      edits: z.array(z.strictObject(edit)).max(500).optional(),
    }),
    policy: { category: 'write_file', operation: 'write', wants: ({ path }) => ({ writes: [path] }) },
    attributes: { readOnly: false },
    prepare: parseJsonTextArguments('edits'),
  }, async (files, { path, edits = [], old, new: replacement, replaceAll }) => {
    // Compares with undefined because an empty new is a valid edit that deletes old. With only one
    // of the two given there is no single edit, and without edits the call ends in the error
    // below.
    const single = old === undefined || replacement === undefined ? [] : [{ old, new: replacement, replaceAll }]
    const all = [...single, ...edits]
    if (all.length === 0) throw new Error('Nothing to change: give old and new, or edits.')
    const written = await files.editFile({ path, edits: all })
    return `Changed ${written.path}:\n${written.diff}`
  }),
}
