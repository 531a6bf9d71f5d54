import * as z from 'zod'

/** "command": the file was seen changed after a command, not written by a file tool. */
export const RunFileChangeKindSchema = z.enum(['add', 'modify', 'delete', 'command'])
export type RunFileChangeKind = z.infer<typeof RunFileChangeKindSchema>
