import * as z from 'zod'

import { services as notesOf } from '../../services/projectNotes/index.ts'
import { NOTES_FILE } from '../../services/projectNotes/notesFile.ts'
import { services as workplaceOf } from '../../services/workplace/index.ts'
import { projectNotes as words } from '../../words/projectNotes.ts'
import { defineTool } from '../tool.ts'

export const tools = {
  project_notes: defineTool({
    group: 'files',
    description: words.description,
    schema: z.strictObject({ content: z.string().trim().min(1).max(32_000) }),
    policy: { category: 'write_file', operation: 'write', wants: () => ({ writes: [NOTES_FILE] }) },
    attributes: { readOnly: false },
    exposure: 'deferred',
  }, (brain, run) => async ({ content }, call) => {
    const notes = notesOf(brain)
    const expectedHash = notes.knownTo(run)
    if (expectedHash === undefined) throw new Error(words.tooLong)
    const { path, bytes } = await workplaceOf(brain).files(run, call).writeFile({ path: NOTES_FILE, content: `${content}\n`, expectedHash })
    await notes.written(run)
    return `Wrote ${path} (${bytes} bytes).`
  }),
}
