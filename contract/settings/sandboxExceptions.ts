import * as z from 'zod'

import { countSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { plainText } from '../common/text.ts'

/** A command that may run outside the sandbox, as a person writes it: one line, its words parted by single blanks. */
export const OutsideCommandPatternSchema = z
  .string()
  .check(maxLength(1_000))
  .regex(/^\S+(?: \S+)*$/)
  .refine(plainText)
export const OutsideCommandPatternsSchema = z.array(OutsideCommandPatternSchema).max(32)

const MAX_EXCEPTIONS = 256

const folder = z.string().min(1).check(maxLength(4_096))
const program = z.string().min(1).check(maxLength(256))
/** Milliseconds since 1970. */
const createdAt = countSchema

export const OutsideCommandExceptionsSchema = z
  .array(z.strictObject({ pattern: OutsideCommandPatternSchema, folder, source: z.enum(['auto', 'user']), createdAt }))
  .max(MAX_EXCEPTIONS)

export const WritePathExceptionsSchema = z
  .array(z.strictObject({ folder, program, path: folder, createdAt }))
  .max(MAX_EXCEPTIONS)

export const SystemServiceExceptionsSchema = z
  .array(z.strictObject({ folder, program, service: z.string().regex(/^[\w.-]{1,128}$/), createdAt }))
  .max(MAX_EXCEPTIONS)

/** A port of this computer, or the path of a local socket. */
const target = z.string().refine((value) => {
  const port = /^(?:127\.0\.0\.1|localhost|::1):([1-9]\d{0,4})$/.exec(value)?.[1]
  return port === undefined ? value.startsWith('/') && plainText(value) : Number(port) <= 65_535
})

export const LocalServiceExceptionsSchema = z
  .array(z.strictObject({ folder, program, target, createdAt }))
  .max(MAX_EXCEPTIONS)
