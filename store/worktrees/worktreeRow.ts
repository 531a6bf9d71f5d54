/*
 * Defines the shapes of a row in managed_worktrees, one for writing and one for reading back, both
 * derived from the shared contract schema. A query selects `worktreeColumns`, and `parseWorktree`
 * turns such a row into a checked record. A row that doesn't fit the schema throws there.
 */
import * as z from 'zod'

import { ManagedWorktreeSchema } from '#contract/changes/worktree.ts'

import { ManagedIdentitySchema } from '../base/managedIdentity.ts'
import { columnsOf, parseJson, type Row } from '../base/rows.ts'

const worktreeIdentitySchema = z.strictObject({
  /** The worktree's own folder. */
  root: ManagedIdentitySchema,
  git: ManagedIdentitySchema,
  /** The Git folder that all worktrees of the repository share. */
  common: ManagedIdentitySchema,
})
export type WorktreeIdentity = z.infer<typeof worktreeIdentitySchema>

export const NewWorktreeSchema = ManagedWorktreeSchema.omit({
  clean: true,
  sourceHead: true,
  sourceClean: true,
  taskId: true,
  integrationPath: true,
  bindingRequired: true,
}).extend({
  commonDir: z.string(),
  /** The request that made the worktree. */
  requestId: z.string(),
  sourceIdentity: ManagedIdentitySchema,
  /** Null until the worktree exists. */
  identity: worktreeIdentitySchema.nullable(),
})
export type NewWorktree = z.infer<typeof NewWorktreeSchema>

/**
 * What is read back has one field more than what is written, and its rule comes from the contract.
 */
const storedSchema = NewWorktreeSchema.extend({ bindingRequired: ManagedWorktreeSchema.shape.bindingRequired })
export type StoredWorktree = z.infer<typeof storedSchema>

/**
 * The two JSON columns get aliases, because `parseWorktree` takes them out of the row by these
 * names.
 */
export const worktreeColumns = `${columnsOf(
  'managed_worktrees',
  'id',
  'botId',
  'sourcePath',
  'path',
  'commonDir',
  'branch',
  'baseHead',
  'head',
  'state',
  'version',
  'requestId',
  'createdAt',
  'updatedAt',
)}, managed_worktrees.source_identity_json AS sourceIdentity, managed_worktrees.identity_json AS identity`

export function parseWorktree({ sourceIdentity, identity, ...row }: Row): StoredWorktree {
  // Both JSON columns must be decoded before the schema checks them. The schema takes null for a
  // missing identity but not undefined, hence the fallback. bindingRequired is not among the
  // selected columns, so it is filled in here.
  return storedSchema.parse({
    ...row,
    sourceIdentity: parseJson(sourceIdentity),
    identity: parseJson(identity) ?? null,
    bindingRequired: true,
  })
}
