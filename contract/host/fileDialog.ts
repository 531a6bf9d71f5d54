import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'

/** One choice of file types in an open dialog. */
export const FileDialogFilterSchema = z.strictObject({
  name: z.string().min(1).check(maxLength(200)),
  /** Without their dots; "*" stands for all. */
  extensions: z.array(z.string().min(1).check(maxLength(40))).min(1).max(100),
})
export type FileDialogFilter = z.infer<typeof FileDialogFilterSchema>

export const fileDialogFilters = z.array(FileDialogFilterSchema).max(10)
