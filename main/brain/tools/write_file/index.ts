/*
 * Writes a whole text file through the `files` that defineFileTool hands in, with permission asked
 * for the path alone. An absent expectedHash, null and a digest mean three different things, so
 * the input is passed on as it is, without a default.
 */
import * as z from 'zod'

import { DigestSchema } from '#contract/common/digest.ts'

import { defineFileTool } from '../fileTool.ts'
import { pathText } from '../pathText.ts'

export const tools = {
  write_file: defineFileTool({
    group: 'files',
    description: 'Write a text file, with the folders that it needs. It replaces the whole of a file that is there; to change a part, use edit_file. With expectedHash it is written only while the file has this SHA-256 digest, and with null only while there is no file.',
    schema: z.strictObject({
      path: pathText,
      content: z.string().max(64 * 1024 * 1024),
      expectedHash: DigestSchema.nullable().optional(),
    }),
    policy: { category: 'write_file', operation: 'write', wants: ({ path }) => ({ writes: [path] }) },
    attributes: { readOnly: false },
  }, async (files, input) => {
    const { path, bytes } = await files.writeFile(input)
    // Names the path that writeFile returned, not the one in the arguments.
    return `Wrote ${path} (${bytes} bytes).`
  }),
}
