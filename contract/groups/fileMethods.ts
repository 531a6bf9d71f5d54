import * as z from 'zod'

import { DigestSchema } from '../common/digest.ts'
import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { PreviewFileSchema } from '../preview/methods.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { FolderIdSchema } from '../topics/folders.ts'

const MAX_DEPTH = 32
const isPart = (part: string): boolean => part !== '' && part !== '.' && part !== '..' && !part.includes(':')

/** A path below a folder of a group, which is itself the empty path. */
export const GroupRelativePathSchema = z
  .string()
  .check(maxLength(4096))
  .refine((path) => {
    const parts = path.split('/')
    return path === '' || (!/[\\\p{Cc}\p{Cf}]/u.test(path) && parts.length <= MAX_DEPTH && parts.every(isPart))
  })

const request = z.strictObject({ groupId: IdSchema, requestId: IdSchema })
const inFolder = request.extend({ folderId: FolderIdSchema.optional() })

const file = {
  path: GroupRelativePathSchema.refine((path) => path !== ''),
  /** Stands for the folder as it was when it was listed. */
  rootToken: z.string().min(1).check(maxLength(128)),
}
const cursor = z.string().min(1).check(maxLength(8192)).optional()

/** Looking through the folders of a group. */
export const GroupFileMethods = {
  'groups.files.list': {
    params: inFolder.extend({ path: GroupRelativePathSchema.default(''), cursor, limit: z.int().min(1).max(200).default(50) }),
    result: z.strictObject({
      entries: z
        .array(
          z.strictObject({
            name: z.string().min(1).check(maxLength(4096)),
            path: GroupRelativePathSchema,
            /** "blocked": nobody may look into it here. */
            kind: z.enum(['file', 'directory', 'blocked']),
          }),
        )
        .max(200),
      rootToken: file.rootToken,
      cursor,
      /** Some entries are left out. */
      truncated: z.boolean(),
    }),
  },
  /** Opens a file outside, or says what the caller is to show itself. */
  'groups.files.open': {
    params: inFolder.extend(file),
    result: ok.extend({ preview: z.strictObject({ groupId: IdSchema, folderId: FolderIdSchema.optional(), ...file }).optional() }),
  },
  'groups.files.preview': { params: inFolder.extend({ ...file, expectedRevision: DigestSchema.optional() }), result: PreviewFileSchema },
  /** Nobody waits for the request any longer. */
  'groups.files.cancel': { params: request, result: ok },
} as const satisfies MethodTable
