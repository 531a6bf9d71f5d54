import * as z from 'zod'

import { countSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { FolderIdSchema } from '../topics/folders.ts'
import { GitOidSchema } from './git.ts'

/** A path inside a folder, its parts separated by "/" on every system. */
export const changedPath = z.string().min(1).check(maxLength(4096)).regex(/^[^\0\r\n]*$/)

export const GitIdentitySchema = z.strictObject({
  name: z.string().trim().min(1).check(maxLength(200)),
  email: z.string().trim().min(1).check(maxLength(320)),
})
export type GitIdentity = z.infer<typeof GitIdentitySchema>

export const ChangeRootSchema = z.strictObject({
  id: FolderIdSchema,
  name: nameSchema,
  path: nameSchema,
  role: z.enum(['primary', 'readonly', 'writable']),
  /** A working copy that the program made itself. */
  kind: z.literal('worktree').optional(),
})
export type ChangeRoot = z.infer<typeof ChangeRootSchema>

export const ChangesGitSchema = z.discriminatedUnion('state', [
  z.strictObject({
    state: z.literal('repo'),
    /** Null while no branch is checked out. */
    branch: z.string().nullable(),
    /** Null before the first commit. */
    head: GitOidSchema.nullable(),
    operation: z.enum(['merge', 'rebase', 'cherry-pick', 'revert']).nullable(),
    writable: z.boolean(),
    readOnlyReason: z.enum(['readonly_root', 'operation_in_progress', 'isolation_unavailable', 'repo_layout', 'repo_above_folder']).nullable(),
    /** Where the folder lies in a repository that begins above it. */
    subdirectory: changedPath.nullable(),
    /** Commits never run the repository's hooks. */
    hooksSkipped: z.literal(true),
    writesIsolated: z.boolean(),
    /** As this computer last saw it. */
    upstream: z.strictObject({ ahead: countSchema, behind: countSchema }).nullable().optional(),
  }),
  z.strictObject({ state: z.literal('none'), reason: z.enum(['not_repo', 'git_unavailable']) }),
])
export type ChangesGit = z.infer<typeof ChangesGitSchema>

export const ChangeStatusSchema = z.enum(['modified', 'added', 'deleted', 'untracked', 'typechange', 'conflicted'])
export type ChangeStatus = z.infer<typeof ChangeStatusSchema>

/** Null while unknown. */
export const lineCounts = { added: countSchema.nullable(), removed: countSchema.nullable() }

export const ChangeFileSchema = z.strictObject({
  path: changedPath,
  status: ChangeStatusSchema,
  ...lineCounts,
  binary: z.boolean(),
  /** Lock files, build output and dependencies, which are listed last. */
  generated: z.boolean(),
})
export type ChangeFile = z.infer<typeof ChangeFileSchema>

export const ChangesTotalsSchema = z.strictObject({ files: countSchema, added: countSchema, removed: countSchema })

export const MAX_CHANGED_FILES = 2000

export const ChangesStatusSchema = z.strictObject({
  root: ChangeRootSchema,
  roots: z.array(ChangeRootSchema).max(251),
  git: ChangesGitSchema,
  /** Whom git would name as the author of a commit. */
  author: GitIdentitySchema.nullable(),
  /** One page, by path. */
  files: z.array(ChangeFileSchema).max(MAX_CHANGED_FILES),
  total: countSchema,
  nextCursor: changedPath.nullable(),
  /** There are more changes than are read, and none are listed. */
  overflow: z.boolean(),
  totals: ChangesTotalsSchema.nullable(),
  /** An event tells when the lines are counted. */
  statsPending: z.boolean(),
})
export type ChangesStatus = z.infer<typeof ChangesStatusSchema>
