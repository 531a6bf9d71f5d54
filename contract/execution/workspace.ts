/*
 * Defines the snapshot of folders that a run may read and write, and the accepted paths of session
 * files. The field schemas check each value by itself; `isConsistent` then compares the roots with
 * the read, write and deny lists, which must all agree.
 */
import * as z from 'zod'

import { countSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { AbsolutePathSchema } from '../common/path.ts'
import { FolderIdSchema } from '../topics/folders.ts'
import { ExecutionLocationTargetSchema } from './location.ts'

const MAX_ROOTS = 202

const fileIdentity = z.string().check(maxLength(100)).nullable()

const root = z.strictObject({
  id: FolderIdSchema,
  role: z.enum(['primary', 'readonly', 'writable']),
  path: AbsolutePathSchema,
  canonicalPath: AbsolutePathSchema,
  /** Which folder the path stood for when it was resolved. */
  device: fileIdentity,
  inode: fileIdentity,
})

const snapshot = z.strictObject({
  boundaryVersion: z.literal(1),
  location: z
    .strictObject({ target: ExecutionLocationTargetSchema, platform: z.enum(['darwin', 'win32', 'linux']) })
    .optional(),
  /** With a conflict nothing may be written. */
  conflict: z.enum(['none', 'readonly_overlaps_primary', 'boundary_unverified']),
  roots: z.array(root).min(1).max(MAX_ROOTS),
  revision: countSchema,
  primaryId: FolderIdSchema,
  primaryPath: AbsolutePathSchema,
  /** The folder that a separate working copy was made from: only the copy inside it may be written. */
  readonlySource: AbsolutePathSchema.optional(),
  readRoots: z.array(AbsolutePathSchema).min(1).max(MAX_ROOTS),
  writeRoots: z.array(AbsolutePathSchema).max(5),
  denyWriteRoots: z.array(AbsolutePathSchema).max(MAX_ROOTS),
})

/** The folders that a run may read and write, fixed when it starts. */
export const WorkspaceSnapshotSchema = snapshot.refine(isConsistent, 'Inconsistent workspace boundary')
export type WorkspaceSnapshot = z.infer<typeof WorkspaceSnapshotSchema>

/**
 * With the one primary this makes five folders, the maximum length of `writeRoots`.
 */
const MAX_WRITABLE = 4

/**
 * It must stay a function declaration: `refine` receives it above while the module loads, before a
 * `const` here would be set. The helpers below may be constants because they are first called when
 * a snapshot is parsed.
 */
function isConsistent(workspace: z.infer<typeof snapshot>): boolean {
  const { roots, readonlySource, primaryId, primaryPath, conflict } = workspace
  // The lists are compared with canonical paths; a root's `path` plays no part in these checks.
  const paths = new Set(roots.map(({ canonicalPath }) => canonicalPath))
  const readonly = new Set(roots.filter(({ role }) => role === 'readonly').map(({ canonicalPath }) => canonicalPath))
  // The source of a working copy is left out, since denying it would also cover the copy inside.
  const denied = new Set([...readonly].filter((path) => path !== readonlySource))
  const writable = new Set([...paths].filter((path) => !readonly.has(path)))
  const write = new Set(workspace.writeRoots)
  const [primary, ...otherPrimaries] = roots.filter(({ role }) => role === 'primary')

  // Read and deny lists must match exactly, while write roots need only be a subset of the roots
  // that are not readonly, so a run may write nothing even without a conflict. Without a primary,
  // the id comparison fails before `primary.canonicalPath` is read.
  return (
    (readonlySource === undefined || (isInside(primaryPath, readonlySource) && readonly.has(readonlySource))) &&
    primary?.id === primaryId &&
    primary.canonicalPath === primaryPath &&
    otherPrimaries.length === 0 &&
    roots.filter(({ role }) => role === 'writable').length <= MAX_WRITABLE &&
    new Set(roots.map(({ id }) => id)).size === roots.length &&
    paths.size === roots.length &&
    sameMembers(new Set(workspace.readRoots), paths) &&
    sameMembers(new Set(workspace.denyWriteRoots), denied) &&
    (conflict === 'none' || write.size === 0) &&
    write.size === workspace.writeRoots.length &&
    areAmong(write, writable)
  )
}

const areAmong = (some: ReadonlySet<string>, all: ReadonlySet<string>) => [...some].every((path) => all.has(path))
/**
 * Equal sizes make the one-way check enough: `{a}` is among `{a, b}`, but their sizes differ.
 */
const sameMembers = (a: ReadonlySet<string>, b: ReadonlySet<string>) => a.size === b.size && areAmong(a, b)

/**
 * The added slash keeps `/source/wt` from counting as inside `/sour`, and a folder from counting
 * as inside itself. Backslashes are converted first, so Windows paths compare alike.
 */
const isInside = (path: string, folder: string) =>
  path.replaceAll('\\', '/').startsWith(`${folder.replaceAll('\\', '/')}/`)

/** The agent runtime's file of a conversation: absolute, or inside the data folder. */
export const SessionFileSchema = z.union([
  AbsolutePathSchema,
  z
    .string()
    .check(maxLength(1024))
    .regex(/^bots\/[^/\\\0\r\n]+\/sessions\/[^/\\\0\r\n]+$/)
    .refine((path) => !path.split('/').some((name) => name === '.' || name === '..'), 'Invalid session path'),
])
