/*
 * Maps failures of file work to sentences that tell a model what went wrong and, where something
 * can be done, what to try next. One table goes by the application's own codes, the other by the
 * codes of the system and Node.js. Both are partial, so a lookup can give undefined and the caller
 * needs a text of its own for that. The truncated texts are keyed by the limit that ended a
 * search, and advise a narrower one.
 */
import type { ExecCode } from '#platform/base/execError.ts'

/** Why a tool that works on files failed, so that a model knows what to do next. */
export const files = {
  byExecCode: {
    authorization_changed: 'The path no longer leads where it did when this was allowed, so nothing happened. Call the tool again.',
    file_conflict: 'The file isn\'t as you last saw it, so nothing was written. Read it again, then write it with what has changed.',
    file_not_found: 'There is no such file.',
    edit_not_unique: 'The text to replace occurs more than once, so nothing was written. Give more of the text around it, or set replaceAll.',
    edit_overlap: 'Two of the edits change the same text, so nothing was written. Join them into one.',
  } as Partial<Record<ExecCode, string>>,
  bySystemCode: {
    ENOENT: 'There is no such file.',
    ENOTDIR: 'A part of this path is a file and not a folder.',
    EISDIR: 'This is a folder.',
    EINVAL: 'This is not a file.',
    EACCES: 'The system lets nobody here do this to the file.',
    EPERM: 'The system lets nobody here do this to the file.',
    EROFS: 'Nothing can be written there.',
    ENOSPC: 'The disk is full.',
    EDQUOT: 'The disk is full.',
    ENAMETOOLONG: 'The name is too long.',
    ELOOP: 'The links of this path lead in a circle.',
    ERR_INVALID_ARG_VALUE: 'This is not a path.',
  } as Partial<Record<string, string>>,
  revealed: 'The person sees it in their file manager.',
  noFile: 'Only a file can be sent. For a folder, pack it first.',
  // Expects the limit already in mebibytes, not in bytes.
  tooLargeToSend: (mebibytes: number): string => `The file is larger than ${mebibytes} MiB. Show it with reveal_in_folder instead.`,
  // The name begins the sentence as it is given.
  sent: (name: string): string => `${name} is in your reply.`,
  truncated: {
    results: 'There is more: narrow the search.',
    scan_limit: 'Too many files to look at all of them: search a smaller folder.',
    byte_limit: 'Too much text to read all of it: search a smaller folder.',
    time_limit: 'The search took too long to look at everything: search a smaller folder.',
  },
}
