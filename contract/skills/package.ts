import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { plainText } from '../common/text.ts'
import { datetime } from '../common/time.ts'
import { SkillDocumentSchema } from './document.ts'

/** The file that holds a skill's instructions; all others of its folder belong to it. */
export const SKILL_FILE = 'SKILL.md'

export const SKILL_IMPORT_MAX_BYTES = 500 * 1024 * 1024
export const SKILL_IMPORT_MAX_FILES = 20_000
export const SKILL_IMPORT_FILE_MAX_BYTES = 50 * 1024 * 1024
export const SKILL_IMPORT_PREVIEW_TEXT_MAX_BYTES = 5 * 1024 * 1024
/** One file that is dropped on the editor, and all of one drop. */
export const SKILL_ATTACHMENT_MAX_BYTES = 5 * 1024 * 1024
const MAX_DEPTH = 16
const MAX_PATH = 512

/** What Windows takes for a device, whatever follows the dot. */
const DEVICE = /^(?:con|prn|aux|nul|(?:com|lpt)[\d¹²³])(?:\..*)?$/iu
const FORBIDDEN = /[<>:"|?*\\]/

/** Whether a file can have this path on every system, and nowhere but in its own folder. */
export function skillPackagePathSafe(path: string): boolean {
  const segments = path.split('/')
  return path.length <= MAX_PATH && segments.length <= MAX_DEPTH && segments.every(isSafeName)
}

const isSafeName = (name: string): boolean =>
  name !== '' && name !== '.' && name !== '..' && !/[. ]$/.test(name) &&
  !FORBIDDEN.test(name) && plainText(name) && !DEVICE.test(name) && new TextEncoder().encode(name).length <= 255

/** A file as the system names it. */
export const SkillPackagePathSchema = z.string().min(1).check(maxLength(MAX_PATH)).refine(plainText)

/** Where a file may be written; the instructions are written as a document. */
export const SkillPackageWritePathSchema = SkillPackagePathSchema.refine((path) => skillPackagePathSafe(path) && path.toLowerCase() !== SKILL_FILE.toLowerCase())

const bytes = z.int().min(0).max(SKILL_IMPORT_FILE_MAX_BYTES)
const totalBytes = z.int().min(0).max(SKILL_IMPORT_MAX_BYTES)
const fileCount = z.int().min(0).max(SKILL_IMPORT_MAX_FILES)

export const SkillPackageFileSchema = z.strictObject({
  path: SkillPackagePathSchema,
  bytes,
  /** It can be run: as a command of the Bot, and under the same rules. */
  script: z.boolean(),
  /** It can be read as text, as far as its beginning tells; absent when nobody has looked. */
  text: z.boolean().optional(),
})
export type SkillPackageFile = z.infer<typeof SkillPackageFileSchema>

export const EditableFileSchema = SkillPackageFileSchema.required()
export type EditableFile = z.infer<typeof EditableFileSchema>

const SkillFileChangeSchema = z.union([
  z.strictObject({ path: SkillPackageWritePathSchema, text: z.string().check(maxLength(SKILL_IMPORT_FILE_MAX_BYTES)) }),
  z.strictObject({ path: SkillPackageWritePathSchema, upload: z.strictObject({ uploadId: IdSchema, path: SkillPackagePathSchema }) }),
  z.strictObject({ path: SkillPackagePathSchema, remove: z.literal(true) }),
])
export type SkillFileChange = z.infer<typeof SkillFileChangeSchema>

/** Files that aren't named stay as they are. */
export const SkillFileChangesSchema = z
  .array(SkillFileChangeSchema)
  .max(2 * SKILL_IMPORT_MAX_FILES)
  .refine((changes) => new Set(changes.map(({ path }) => path.toLowerCase())).size === changes.length, 'Duplicate file')

/** A package as it would be saved. Its texts are a stranger's: the person reads them before any Bot does. */
export const SkillImportDetailsSchema = z.strictObject({
  previewId: IdSchema,
  botId: IdSchema,
  document: SkillDocumentSchema,
  source: z.enum(['file', 'zip', 'folder']),
  sourceName: z.string().min(1).check(maxLength(255)).refine(plainText),
  files: z.array(EditableFileSchema).min(1).max(SKILL_IMPORT_MAX_FILES),
  totalBytes,
  /** Files that lie beside the skill's own folder. */
  skipped: z.int().min(0).max(100_000),
  expiresAt: datetime,
  summary: z
    .strictObject({
      fileCount,
      totalBytes,
      largestFolders: z.array(z.strictObject({ name: SkillPackagePathSchema, bytes: totalBytes, fileCount })).max(5),
      scriptCount: fileCount,
      licenses: z.array(z.strictObject({ path: SkillPackagePathSchema, agpl: z.boolean(), gpl: z.boolean() })).max(SKILL_IMPORT_MAX_FILES),
    })
    .optional(),
})
export type SkillImportDetails = z.infer<typeof SkillImportDetailsSchema>
