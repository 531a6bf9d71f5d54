import * as z from 'zod'

import { MAX_PATH_LENGTH } from '#contract/common/path.ts'

/** A path as models write it: absolute, or relative to the main working folder. */
export const pathText = z.string().min(1).max(MAX_PATH_LENGTH)
