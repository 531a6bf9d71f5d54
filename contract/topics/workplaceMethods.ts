import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { countSchema, IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { MAX_PATH_LENGTH } from '../common/path.ts'
import { datetime } from '../common/time.ts'
import { RunnerLocationSchema } from '../execution/location.ts'
import { RunnerBrowseSchema } from '../execution/runnerFolders.ts'
import type { MethodTable } from '../rpc/tables.ts'
import {
  FolderIdSchema, FolderSelectionSchema, MAX_READONLY_FOLDERS, MAX_WORKING_FOLDERS, MAX_WRITABLE_FOLDERS, WorkingFolderSchema, WorkplacesSchema,
} from './folders.ts'

/** A person may take that long in the system's dialog. */
const PICK_MS = 680_000

const path = z.string().min(1).check(maxLength(MAX_PATH_LENGTH))
const association = z.enum(['user', 'monitor'])

/** A folder that a Bot works in or has worked in. */
export const UsedFolderSchema = z.strictObject({
  id: IdSchema,
  name: nameSchema,
  path: nameSchema,
  association,
  lastUsedAt: datetime.nullable(),
  /** Some of those that use it. */
  topics: z.array(z.strictObject({ id: IdSchema, title: z.string().check(maxLength(200)) })).max(3),
  topicCount: countSchema,
  routineCount: countSchema,
})
export type UsedFolder = z.infer<typeof UsedFolderSchema>

const bot = z.strictObject({ botId: IdSchema })
const registered = bot.extend({ folderId: IdSchema })
const anyFolder = bot.extend({ folderId: FolderIdSchema })

/** The folders that are registered for a Bot. Registering binds nothing. */
export const WorkplaceMethods = {
  'workplaces.reveal': { params: anyFolder, result: ok },
  'workplaces.list': { params: bot, result: WorkplacesSchema },
  'workplaces.add': { params: bot, result: WorkplacesSchema, timeoutMs: PICK_MS },
  'workplaces.remove': { params: registered, result: WorkplacesSchema },
  /** For older clients: folders belong to topics now. */
  'workplaces.setCurrent': { params: anyFolder, result: WorkplacesSchema },
  /** By the system's dialog, or a given folder of a paired computer. Null when the person picks none. */
  'workplaces.pick': {
    params: bot
      .extend({
        create: z.boolean().optional(),
        association: z.enum([...association.options, 'session']).optional(),
        location: RunnerLocationSchema.optional(),
        path: path.optional(),
      })
      .refine(
        ({ location, path: folder, create }) => (location === undefined) === (folder === undefined) && !(location !== undefined && create !== undefined),
        'Runner folder requires a location and path',
      ),
    result: z.strictObject({ folder: WorkingFolderSchema.nullable() }),
    timeoutMs: PICK_MS,
  },
  /** Without a path it begins near the person's folders; null lists the drives of Windows. */
  'workplaces.browse': { params: z.strictObject({ location: RunnerLocationSchema, path: path.nullable().optional() }), result: RunnerBrowseSchema },
  'workplaces.used': { params: bot, result: z.strictObject({ folders: z.array(UsedFolderSchema).max(MAX_WORKING_FOLDERS) }) },
  /** Takes it out of the person's list; what uses it goes on with it. */
  'workplaces.forget': { params: registered, result: ok.extend({ inUse: countSchema }) },
} as const satisfies MethodTable

const TopicFolderIdSchema = FolderIdSchema.nullable()
const topic = bot.extend({ topicId: IdSchema })

export const TopicWorkplaceViewSchema = z.strictObject({
  topicId: IdSchema,
  folderId: TopicFolderIdSchema,
  revision: countSchema,
  /** The Bot works in the topic, so the folders stay as they are. */
  busy: z.boolean(),
  workplace: WorkplacesSchema,
  readonly: z.array(IdSchema).max(MAX_READONLY_FOLDERS).optional(),
  writable: z.array(IdSchema).max(MAX_WRITABLE_FOLDERS).optional(),
  /** The folders are as they were chosen; nobody can tell whether they are there. */
  runnerOffline: z.boolean().optional(),
})
export type TopicWorkplaceView = z.infer<typeof TopicWorkplaceViewSchema>

export const TopicWorkplaceMethods = {
  'topics.workplace.get': { params: topic, result: TopicWorkplaceViewSchema },
  /** Lets an editor's session go on in a topic whose folders include its own. */
  'topics.acp.attach': { params: topic.extend({ cwd: path }), result: z.strictObject({ topicId: IdSchema }) },
  /** Changes only the main folder. */
  'topics.workplace.set': { params: topic.extend({ folderId: TopicFolderIdSchema }), result: TopicWorkplaceViewSchema },
  'topics.workplace.update': {
    params: topic.extend({ selection: FolderSelectionSchema, acpSession: z.literal(true).optional() }),
    result: TopicWorkplaceViewSchema,
  },
  /** What a new topic starts with. */
  'topics.workplace.initial': { params: bot, result: z.strictObject({ selection: FolderSelectionSchema, workplace: WorkplacesSchema }) },
} as const satisfies MethodTable
