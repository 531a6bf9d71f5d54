import type * as z from 'zod'

export interface MethodEntry {
  readonly params: z.ZodType
  readonly result: z.ZodType
  /** For methods that may run longer than a peer waits by default. */
  readonly timeoutMs?: number
}
export type MethodTable = Readonly<Record<string, MethodEntry>>

/** The schema of each event's payload. */
export type EventTable = Readonly<Record<string, z.ZodType>>

export type Name<Table> = keyof Table & string
/** What a caller may give, before defaults are filled in. */
export type ParamsInput<Methods extends MethodTable, Method extends Name<Methods>> = z.input<Methods[Method]['params']>
export type Params<Methods extends MethodTable, Method extends Name<Methods>> = z.output<Methods[Method]['params']>
export type ResultInput<Methods extends MethodTable, Method extends Name<Methods>> = z.input<Methods[Method]['result']>
export type Result<Methods extends MethodTable, Method extends Name<Methods>> = z.output<Methods[Method]['result']>
export type PayloadInput<Events extends EventTable, Event extends Name<Events>> = z.input<Events[Event]>
export type Payload<Events extends EventTable, Event extends Name<Events>> = z.output<Events[Event]>

/** True for the names of the table itself: "toString" names no method. */
export const isNameOf = <Table extends object>(table: Table, name: string): name is Name<Table> => Object.hasOwn(table, name)

/** `safeParse` for a schema whose type is only known by its place in a table. */
export const check = <Schema extends z.ZodType>(schema: Schema, value: unknown): z.ZodSafeParseResult<z.output<Schema>> =>
  schema.safeParse(value)

type Joined<Tables extends readonly object[]> = Tables extends readonly [...infer Earlier extends readonly object[], infer Last]
  ? Omit<Joined<Earlier>, keyof Last> & Last
  : unknown

/** Joins tables; a later one replaces the entries of an earlier one. None is read for it, since it may be made on its first use. */
export const joinTables = <const Tables extends readonly object[]>(...tables: Tables): Joined<Tables> =>
  Object.defineProperties({}, Object.assign({}, ...tables.map((table) => Object.getOwnPropertyDescriptors(table)))) as Joined<Tables>
