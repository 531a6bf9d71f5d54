import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { MAX_PATH_LENGTH } from '../common/path.ts'

const path = z.string().min(1).check(maxLength(MAX_PATH_LENGTH))

/** One level of the folders of a paired computer, for the person who chooses among them. */
export const RunnerBrowseSchema = z.strictObject({
  platform: z.enum(['darwin', 'linux', 'win32']),
  /** Null is the list of drives on Windows. */
  path: path.nullable(),
  parent: path.nullable(),
  /** Nothing lies above this level. */
  top: z.boolean(),
  folders: z.array(z.strictObject({ name: z.string().min(1).check(maxLength(4096)), path })).max(500),
  /** There are more folders than these. */
  truncated: z.boolean(),
})
export type RunnerBrowse = z.infer<typeof RunnerBrowseSchema>
