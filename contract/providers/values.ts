import * as z from 'zod'

import { nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'

const isHeaderSafe = (text: string) => !/[\r\n]/.test(text) && !text.startsWith('!')

/** A key or another secret as a person enters it. A leading "!" would be run as a command by some configuration readers. */
export const SafeSecretSchema = z
  .string()
  .refine((text) => text !== '' && text === text.trim() && isHeaderSafe(text), 'Unsafe secret value')

export const providerLabel = z.string().trim().min(1).check(maxLength(200))

/** Extra request headers by name. */
export const headers = z.record(nameSchema, z.string().refine(isHeaderSafe, 'Unsafe header value'))
