import * as z from 'zod'

import { base64Schema } from '../../attachments/base64.ts'
import { noParams } from '../../common/entries.ts'
import { maxLength } from '../../common/maxLength.ts'
import { MAX_PATH_LENGTH } from '../../common/path.ts'
import type { MethodTable } from '../../rpc/tables.ts'
import { TEAM_ARCHIVE_MAX_BYTES } from '../../teams/limits.ts'

const path = z.string().min(1).check(maxLength(MAX_PATH_LENGTH))

/** Files that carry Bots and groups from one computer to another. The person chooses each one in a dialog. */
export const methods = {
  /** The chosen file may then be read once, and soon. */
  'host.teams.pickFile': { params: noParams, result: path.nullable() },
  'host.teams.read': { params: z.strictObject({ file: path }), result: base64Schema(TEAM_ARCHIVE_MAX_BYTES, { allowEmpty: true }) },
  'host.teams.save': {
    params: z.strictObject({ archive: base64Schema(TEAM_ARCHIVE_MAX_BYTES), defaultName: z.string().min(1).check(maxLength(200)).optional() }),
    result: z.strictObject({ saved: z.boolean() }),
  },
  /** Closes an open dialog and takes back what may be read. */
  'host.teams.cancel': { params: noParams, result: z.null() },
} as const satisfies MethodTable
