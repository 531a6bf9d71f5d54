import * as z from 'zod'

import { countSchema, IdSchema, nameSchema } from '../common/id.ts'
import { AbsolutePathSchema } from '../common/path.ts'
import { datetime } from '../common/time.ts'
import { ExecutionLocationTargetSchema } from '../execution/location.ts'

/** The Bot's own folder, or a registered one. */
export const FolderIdSchema = z.union([z.literal('home'), IdSchema])

export const MAX_READONLY_FOLDERS = 32
export const MAX_WRITABLE_FOLDERS = 4
/** Of one Bot. */
export const MAX_WORKING_FOLDERS = 200

/** The folders that a topic works in. */
export const FolderSelectionSchema = z
  .strictObject({
    primary: FolderIdSchema,
    readonly: z.array(IdSchema).max(MAX_READONLY_FOLDERS),
    writable: z.array(IdSchema).max(MAX_WRITABLE_FOLDERS).optional(),
  })
  .refine(({ primary, readonly, writable = [] }) => {
    const folders = [primary, ...readonly, ...writable]
    return new Set(folders).size === folders.length
  }, 'Duplicate folder in selection')
export type FolderSelection = z.infer<typeof FolderSelectionSchema>

/** A folder registered for a Bot; registering binds nothing. */
export const WorkingFolderSchema = z.strictObject({
  id: IdSchema,
  path: nameSchema,
  displayPath: AbsolutePathSchema.optional(),
  location: ExecutionLocationTargetSchema.optional(),
  name: nameSchema,
  /** In the selection that the record was read for. */
  role: z.enum(['primary', 'readonly', 'writable']).optional(),
  /** Chosen by the person for topics, or watched by a routine. */
  association: z.enum(['user', 'monitor']).optional(),
  commandReadBlocked: z.boolean().optional(),
  lastUsedAt: datetime.optional(),
})
export type WorkingFolder = z.infer<typeof WorkingFolderSchema>

export const WorkplacesSchema = z.strictObject({
  home: nameSchema,
  folders: z.array(WorkingFolderSchema).max(MAX_WORKING_FOLDERS),
  currentId: FolderIdSchema,
  revision: countSchema.optional(),
})
export type Workplaces = z.infer<typeof WorkplacesSchema>

/** The folder of a topic at one moment, kept with the work that it started. */
export const TopicWorkplaceSnapshotSchema = z.strictObject({
  conversationId: IdSchema,
  folderId: FolderIdSchema.nullable(),
  revision: countSchema,
})
export type TopicWorkplaceSnapshot = z.infer<typeof TopicWorkplaceSnapshotSchema>
