import * as z from 'zod'

import { maxLength } from './maxLength.ts'

/** A text in both languages of the interface. */
export const bilingual = (limit: number) => z.strictObject({ zh: z.string().check(maxLength(limit)), en: z.string().check(maxLength(limit)) })
export type Bilingual = z.infer<ReturnType<typeof bilingual>>
