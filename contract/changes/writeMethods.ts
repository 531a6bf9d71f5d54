import * as z from 'zod'

import { DigestSchema } from '../common/digest.ts'
import { ok } from '../common/entries.ts'
import { countSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { INVALID_VERSION_PAIR, isVersionPair, VersionPairFields } from './diff.ts'
import { GitOidSchema } from './git.ts'
import { changedPath, GitIdentitySchema } from './status.ts'
import { ChangesTargetFields, INVALID_CHANGES_TARGET, isChangesTarget } from './target.ts'

/** Of a message that a Bot drafted: what changed in one short line, and of which kind it is. */
const TITLE = /^(?:feat|fix|docs|style|refactor|perf|test|build|ci|chore|revert)(?:\([^()\r\n]+\))?!?: \S[^\r\n]*$/

export const GeneratedCommitMessageSchema = z
  .string()
  .min(1)
  .check(maxLength(4000))
  .refine((message) => {
    const [title = ''] = message.split('\n', 1)
    return Array.from(title).length <= 72 && title === title.trim() && TITLE.test(title)
  })

/** How long a write in a large repository may take. */
export const GIT_WRITE_MS = 200_000

const chosenPaths = z.array(changedPath).min(1).max(5000)

/** These change the folder, or its history. */
export const ChangesWriteMethods = {
  /** Takes back all that isn't committed of a file, or one hunk of it. */
  'changes.discard': {
    params: z.strictObject({ ...ChangesTargetFields, path: changedPath, hunk: z.strictObject({ index: countSchema, digest: DigestSchema }).optional() }).refine(isChangesTarget, INVALID_CHANGES_TARGET),
    result: ok,
    timeoutMs: GIT_WRITE_MS,
  },
  /** Takes back one object of an Office document. */
  'changes.discardOffice': {
    params: z.strictObject({ ...ChangesTargetFields, path: changedPath, ...VersionPairFields, item: z.string().min(1).check(maxLength(120)), digest: DigestSchema }).refine(isChangesTarget, INVALID_CHANGES_TARGET)
      .refine(isVersionPair, INVALID_VERSION_PAIR),
    result: ok,
    timeoutMs: GIT_WRITE_MS,
  },
  /** Commits these files as they are, and nothing else. */
  'changes.commit': {
    params: z.strictObject({
      ...ChangesTargetFields,
      paths: chosenPaths,
      message: z.string().trim().min(1).check(maxLength(10_000)),
      /** Only where Git knows nobody. */
      author: GitIdentitySchema.optional(),
    }).refine(isChangesTarget, INVALID_CHANGES_TARGET),
    result: z.strictObject({ commit: GitOidSchema }),
    timeoutMs: GIT_WRITE_MS,
  },
  /** Written by the model of the conversation's Bot. */
  'changes.draftMessage': {
    params: z.strictObject({ ...ChangesTargetFields, paths: chosenPaths }).refine(isChangesTarget, INVALID_CHANGES_TARGET),
    result: z.strictObject({ message: GeneratedCommitMessageSchema }),
    timeoutMs: 70_000,
  },
} as const satisfies MethodTable
