/*
 * Declares the calls that page through commits and refs, list remotes, and write refs or sync with
 * a remote. Params that spread the target's fields into a new object apply `isChangesTarget`
 * themselves, because spread fields bring no check across fields with them. The log pages by
 * commit id, the refs by a full ref name: `next` goes back as `after`, and its prefix must suit
 * `kind`, so `refs/heads/a` is refused for tags. Both writing calls carry the expected head and
 * share one time limit.
 */
import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { countSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { GitOidSchema, GitRefNameSchema } from './git.ts'
import { ChangesTargetFields, ChangesTargetSchema, INVALID_CHANGES_TARGET, isChangesTarget } from './target.ts'
import { GIT_WRITE_MS } from './writeMethods.ts'

export const ChangeCommitSchema = z.strictObject({
  oid: GitOidSchema,
  author: z.string(),
  email: z.string(),
  time: datetime,
  subject: z.string(),
  /** How many the commit changed; null when nobody counted. */
  files: countSchema.nullable().optional(),
})
export type ChangeCommit = z.infer<typeof ChangeCommitSchema>

/**
 * Looser than the name that `changes.refWrite` takes, since a listing also meets refs that a
 * person couldn't make there: `veskbot/x` parses here and is refused there. A name of 1024
 * characters with `refs/heads/` before it comes to 1035, within the cursor's 1200.
 */
export const GitRefSchema = z.strictObject({
  name: z.string().check(maxLength(1024)),
  oid: GitOidSchema,
  /** Another work tree has the branch checked out. */
  occupied: z.boolean(),
})
export type GitRef = z.infer<typeof GitRefSchema>

const host = z.string().check(maxLength(253)).nullable()
/**
 * An empty text passes here; `changes.sync` adds its own minimum of one character.
 */
const branchName = z.string().check(maxLength(200))

/**
 * Fetch and push are described apart because Git lets a remote have a different URL for each. A
 * listed name isn't necessarily one that `changes.sync` takes: `team/main` parses here, but the
 * pattern there has no slash, and its first character can't be a dash, which Git could read as an
 * option.
 */
export const GitRemoteSchema = z.strictObject({
  name: z.string().check(maxLength(100)),
  fetchHost: host,
  pushHost: host,
  fetchSupported: z.boolean(),
  pushSupported: z.boolean(),
})
export type GitRemote = z.infer<typeof GitRemoteSchema>

/**
 * `head` and `branch` can each be null, yet `changes.sync` requires both, so a work tree without a
 * checked-out branch can be shown but not pushed or pulled.
 */
export const GitRemotesSchema = z.strictObject({
  head: GitOidSchema.nullable(),
  /** Null while no branch is checked out. */
  branch: branchName.nullable(),
  upstream: z.strictObject({ remote: z.string().check(maxLength(100)), branch: branchName }).nullable(),
  remotes: z.array(GitRemoteSchema).max(50),
  writable: z.boolean(),
})
export type GitRemotes = z.infer<typeof GitRemotesSchema>

/** A whole name, after which the next page begins. */
const refCursor = z.string().check(maxLength(1200)).regex(/^refs\/(?:heads|tags)\/[^\0\r\n]*$/)

/** Commits, branches, tags and remotes. */
export const ChangesHistoryMethods = {
  /** Newest first. */
  'changes.log': {
    params: z.strictObject({ ...ChangesTargetFields, before: GitOidSchema.optional(), limit: z.int().min(1).max(50).optional() }).refine(isChangesTarget, INVALID_CHANGES_TARGET),
    result: z.strictObject({ commits: z.array(ChangeCommitSchema).max(50), hasMore: z.boolean() }),
  },
  'changes.refs': {
    params: z.strictObject({ ...ChangesTargetFields, kind: z.enum(['branch', 'tag']), after: refCursor.optional() }).refine(isChangesTarget, INVALID_CHANGES_TARGET)
      .refine(({ kind, after }) => after === undefined || after.startsWith(kind === 'branch' ? 'refs/heads/' : 'refs/tags/'), 'The cursor is of another kind'),
    result: z.strictObject({ refs: z.array(GitRefSchema).max(50), next: refCursor.nullable(), writable: z.boolean() }),
  },
  /** `head` and `branch` are what the person saw. */
  'changes.refWrite': {
    params: z.strictObject({
      ...ChangesTargetFields,
      action: z.enum(['createBranch', 'switchBranch', 'createTag']),
      name: GitRefNameSchema,
      head: GitOidSchema,
      branch: z.string().check(maxLength(1024)).nullable(),
      commit: GitOidSchema,
    }).refine(isChangesTarget, INVALID_CHANGES_TARGET),
    result: ok,
    timeoutMs: GIT_WRITE_MS,
  },
  'changes.remotes': { params: ChangesTargetSchema, result: GitRemotesSchema },
  'changes.sync': {
    params: z.strictObject({
      ...ChangesTargetFields,
      action: z.enum(['push', 'pull']),
      remote: z.string().regex(/^\w[\w.-]{0,99}$/),
      remoteBranch: branchName.min(1),
      head: GitOidSchema,
      branch: branchName.min(1),
    }).refine(isChangesTarget, INVALID_CHANGES_TARGET),
    result: ok,
    timeoutMs: GIT_WRITE_MS,
  },
} as const satisfies MethodTable
