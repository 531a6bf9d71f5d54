import * as z from 'zod'

import { maxLength } from './maxLength.ts'

export const MAX_PATH_LENGTH = 32_768

const ABSOLUTE = /^(?:\/|[A-Za-z]:[\\/]|\\\\[^\\]+\\[^\\]+)/

/** An absolute path of any system: this one's or another device's. */
export const AbsolutePathSchema = z
  .string()
  .min(1)
  .check(maxLength(MAX_PATH_LENGTH))
  .refine((path) => ABSOLUTE.test(path) && !/[\0\r\n]/.test(path), 'Absolute path required')
