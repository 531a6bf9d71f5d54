import * as z from 'zod'

import { MemoryCategorySchema, MemoryTextSchema } from '#contract/memory/memory.ts'
import { TRANSFER_LIMIT } from '#contract/memory/upkeepMethods.ts'

export const MAX_ENTRIES = 2000

const EntrySchema = z.strictObject({ text: MemoryTextSchema, category: MemoryCategorySchema.nullable() })
export type MemoryFileEntry = z.infer<typeof EntrySchema>

const TransferSchema = z.strictObject({ version: z.literal(1), entries: z.array(EntrySchema).max(MAX_ENTRIES) })

const FILE = /^# Vesk Bot memory export\r?\n\r?\n```veskbot-memory\r?\n([^]*)\r?\n```\s*$/

const isTooLarge = (text: string): boolean => new TextEncoder().encode(text).length > TRANSFER_LIMIT

/** A text that people can read, with the memories as JSON in its only block. */
export function encodeMemories(entries: readonly MemoryFileEntry[]): string {
  // No memory can end the block: within JSON a backtick may also be written by its number.
  const json = JSON.stringify(TransferSchema.parse({ version: 1, entries }), null, 2).replaceAll('`', String.raw`\u0060`)
  const text = `# Vesk Bot memory export\n\n\`\`\`veskbot-memory\n${json}\n\`\`\`\n`
  if (isTooLarge(text)) throw new Error('memory_export_limit')
  return text
}

export function decodeMemories(text: string): MemoryFileEntry[] {
  if (isTooLarge(text)) throw new Error('memory_import_limit')
  const json = FILE.exec(text)?.[1]
  if (json === undefined) throw new Error('memory_import_format')
  return TransferSchema.parse(JSON.parse(json)).entries
}
