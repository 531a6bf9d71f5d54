import * as z from 'zod'

/** The identifier of every record; made with `crypto.randomUUID()`. */
export const IdSchema = z.uuidv4()

/** A whole number from 0 that stays exact. */
export const countSchema = z.int().nonnegative()

/** A text that says something: no more is asked of it. */
export const nameSchema = z.string().min(1)
