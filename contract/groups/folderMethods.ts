import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { MAX_PATH_LENGTH } from '../common/path.ts'
import { RunnerLocationSchema } from '../execution/location.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { FolderIdSchema } from '../topics/folders.ts'
import { GroupSchema } from './group.ts'

/** A person may take that long in the system's dialog. */
export const PICK_MS = 680_000

/** A folder of a paired computer; without both the person picks one of this computer. */
export const runnerFolder = {
  location: RunnerLocationSchema.optional(),
  path: z.string().min(1).check(maxLength(MAX_PATH_LENGTH)).optional(),
}

export const isRunnerFolder = ({ location, path }: { location?: string | undefined; path?: string | undefined }): boolean =>
  (location === undefined) === (path === undefined)

export const NO_RUNNER_FOLDER = 'Runner folder requires location and path'

const group = z.strictObject({ groupId: IdSchema })

/** The folders that a group shares. */
export const GroupFolderMethods = {
  'groups.folders.reveal': { params: group.extend({ folderId: FolderIdSchema.optional() }), result: ok },
  'groups.folders.used': {
    params: group,
    result: z.strictObject({ folders: z.array(z.strictObject({ id: IdSchema, name: nameSchema })).max(32) }),
  },
  /** Null makes the group's own folder the one that its Bots write to. */
  'groups.folders.setPrimary': { params: group.extend({ folderId: IdSchema.nullable() }), result: GroupSchema },
  'groups.folders.add': {
    params: group
      .extend({ ...runnerFolder, create: z.boolean().optional() })
      .refine(isRunnerFolder, NO_RUNNER_FOLDER)
      .refine(({ location, create }) => location === undefined || create === undefined, 'Runner folder cannot be created by the local picker'),
    result: GroupSchema,
    timeoutMs: PICK_MS,
  },
  'groups.folders.remove': { params: group.extend({ folderId: IdSchema }), result: GroupSchema },
} as const satisfies MethodTable
