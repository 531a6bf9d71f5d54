/*
 * Replaces an MCP result whose JSON is over a byte limit with something smaller that still tells
 * what it was. `boundMcpResult` measures the result and falls back from the result itself to a
 * summary, then to a mark with the size, then to the bare mark. The summary describes content
 * blocks, structured content, metadata and remaining fields separately, by types, sizes and
 * shortened keys; only structured content can keep values. Sizes inside it are estimates of
 * limited depth and breadth.
 */
import { bytesOf, linesOf, truncateStringToBytes } from './truncateHead.ts'

const CONTENT_SUMMARY_LIMIT = 20
const KEY_PREVIEW_LIMIT = 20
const KEY_MAX_BYTES = 120
/**
 * This limit holds for the kept fields together, braces and commas included; the next one decides
 * for a single field whether it stays whole.
 */
const STRUCTURED_CONTENT_PRESERVE_MAX_BYTES = 4 * 1024
const STRUCTURED_CONTENT_FIELD_PRESERVE_MAX_BYTES = 512
/** Deeper values are not looked at, so that no answer makes much work. */
const ESTIMATED_DEPTH = 2

type Fields = Readonly<Record<string, unknown>>
type Summary = Record<string, unknown>

/** Lists are fields by their numbers. */
export const isFields = (value: unknown): value is Fields => typeof value === 'object' && value !== null

/** What can't be written as JSON is taken as its plain text. */
export function serialized(value: unknown, indent?: number): string {
  try {
    // `JSON.stringify` gives undefined for undefined, functions and symbols, and throws for cycles
    // and bigints. The first case is caught by `??`, the second below, so a string comes back
    // either way.
    return JSON.stringify(value, null, indent) ?? String(value)
  } catch {
    return String(value)
  }
}

/** The result itself when it is small enough, else the most that can be said about it; nothing when there is no room at all. */
export async function boundMcpResult(result: unknown, maxBytes: number): Promise<unknown> {
  const rawResultBytes = bytesOf(serialized(result))
  if (rawResultBytes <= maxBytes) return result
  const fits = (value: unknown): boolean => bytesOf(serialized(value)) <= maxBytes
  const mark = { omitted: true }
  // `{"omitted":true}` takes 16 bytes, so a smaller limit leaves nothing to return.
  if (!fits(mark)) return undefined
  // Ordered from most to least telling. The summary knows nothing of `maxBytes`, so it has to pass
  // the same check. With a raw size of 70000 the second candidate takes 39 bytes; a limit of 30
  // therefore leaves the bare mark, which is known to fit.
  return [summarizeMcpResult(result, rawResultBytes), { ...mark, rawResultBytes }].find(fits) ?? mark
}

export function summarizeMcpResult(result: unknown, rawResultBytes: number): Summary {
  // A result that isn't an object is summarized as one without fields. The four known fields are
  // taken out here so that they don't show up again among the extra ones.
  const { content, isError, structuredContent, _meta: meta, ...others }: Fields = isFields(result) ? result : {}
  const blocks = Array.isArray(content) ? content : []
  const extraFields = Object.entries(others).slice(0, KEY_PREVIEW_LIMIT)
  return {
    omitted: true,
    reason: 'Raw MCP result exceeded the details size limit and was replaced with this summary to keep session context bounded.',
    isError: isError === true,
    contentBlocks: blocks.length,
    contentSummary: summarizeContent(blocks),
    rawResultBytes,
    ...(has(result, 'structuredContent') && { structuredContent: summarizeStructuredContent(structuredContent) }),
    ...(has(result, '_meta') && { meta: summarizeValue(meta) }),
    ...(extraFields.length > 0 && {
      extraFields: extraFields.map(([key, value]) => ({ key: bounded(key), type: typeof value, estimatedBytes: estimateValueBytes(value), omitted: true })),
    }),
  }
}

/**
 * Asks for the field, not its value: one that is present but undefined or null is still mentioned
 * in the summary.
 */
const has = (result: unknown, key: string): boolean => isFields(result) && Object.hasOwn(result, key)

export function summarizeContent(blocks: readonly unknown[]): Summary[] {
  const described = blocks.slice(0, CONTENT_SUMMARY_LIMIT).map(summarizeBlock)
  // Of 25 blocks, 20 are described and a last entry of type "omitted" has the count 5.
  const rest = blocks.length - described.length
  return rest > 0 ? [...described, { type: 'omitted', count: rest }] : described
}

function summarizeBlock(block: unknown): Summary {
  if (!isFields(block)) return { type: typeof block, omitted: true }
  const { type, text, data, mimeType } = block
  if (type === 'text') {
    const said = typeof text === 'string' ? text : ''
    return { type, bytes: bytesOf(said), lines: linesOf(said), textOmitted: true }
  }
  // `dataBytes` measures the string as it stands, not the image that it encodes.
  if (type === 'image') return { type, ...(typeof mimeType === 'string' && { mimeType }), dataBytes: typeof data === 'string' ? bytesOf(data) : 0, dataOmitted: true }
  return { type: typeof type === 'string' ? type : 'unknown', estimatedBytes: estimateValueBytes(block), omitted: true }
}

export function summarizeValue(value: unknown): Summary {
  const estimatedBytes = estimateValueBytes(value)
  // `typeof null` is "object", so null has to be named separately.
  if (!isFields(value)) return { type: value === null ? 'null' : typeof value, estimatedBytes, omitted: true }
  const keys = Object.keys(value)
  return { type: Array.isArray(value) ? 'array' : 'object', estimatedBytes, keyCount: keys.length, keysPreview: preview(keys), omitted: true }
}

/** Keeps the small fields of a record, as many as there is room for: they are what people look for first. */
export function summarizeStructuredContent(value: unknown): Summary {
  if (!isFields(value) || Array.isArray(value)) return summarizeValue(value)
  const keys = Object.keys(value)
  const kept: [string, unknown][] = []
  // Tracks the exact JSON size of what is kept. Each field is measured as an object of its own,
  // less the braces, plus a comma if it isn't the first. `{"a":1}` costs 5 and brings the size to
  // 7; `{"b":2}` then costs 6 and makes it 13, the length of `{"a":1,"b":2}`.
  let size = bytesOf('{}')
  for (const key of keys.slice(0, KEY_PREVIEW_LIMIT)) {
    const field = value[key]
    const candidate = bytesOf(serialized(field)) <= STRUCTURED_CONTENT_FIELD_PRESERVE_MAX_BYTES ? field : summarizeValue(field)
    const cost = bytesOf(serialized(Object.fromEntries([[key, candidate]]))) - bytesOf('{}') + (kept.length > 0 ? 1 : 0)
    // Goes on instead of stopping, because a smaller field further on may still fit.
    if (size + cost > STRUCTURED_CONTENT_PRESERVE_MAX_BYTES) continue
    size += cost
    kept.push([key, candidate])
  }
  // Fields replaced by their summary count as preserved, and keys that were not looked at count as
  // dropped: with 30 keys, of which 18 were kept, `droppedCount` is 12.
  return {
    omitted: true,
    preservedFields: Object.fromEntries(kept),
    summary: {
      type: 'object', estimatedBytes: estimateValueBytes(value), keyCount: keys.length,
      preservedCount: kept.length, droppedCount: keys.length - kept.length, keysPreview: preview(keys), omitted: true,
    },
  }
}

/** At least so much; a large value is not read whole for it. */
export function estimateValueBytes(value: unknown, depth = 0): number {
  // Adds up plain values only, without keys or punctuation. `{a: 'xy', b: {c: 5, d: {e: 1}}}`
  // gives 2 for a and 1 for c; d lies at depth 2 and adds nothing, so the estimate is 3.
  if (isFields(value)) {
    if (depth >= ESTIMATED_DEPTH) return 0
    return Object.values(value).slice(0, KEY_PREVIEW_LIMIT).reduce<number>((sum, item) => sum + estimateValueBytes(item, depth + 1), 0)
  }
  return ['string', 'number', 'boolean', 'bigint'].includes(typeof value) ? bytesOf(String(value)) : 0
}

const preview = (keys: readonly string[]): string[] => uniqueBoundedKeys(keys.slice(0, KEY_PREVIEW_LIMIT))

/**
 * Long keys with the same beginning can become equal once shortened, so later ones get a number.
 */
export function uniqueBoundedKeys(keys: readonly string[]): string[] {
  const unique = new Set<string>()
  for (const key of keys) {
    let name = bounded(key)
    // The suffix takes its room from the key, which keeps the name within the limit: the second of
    // two such keys is cut to 118 bytes and ends in `~2`.
    for (let count = 2; unique.has(name); count++) name = `${truncateStringToBytes(key, KEY_MAX_BYTES - `~${count}`.length)}~${count}`
    unique.add(name)
  }
  return [...unique]
}

const bounded = (key: string): string => (bytesOf(key) <= KEY_MAX_BYTES ? key : `${truncateStringToBytes(key, KEY_MAX_BYTES - bytesOf('…'))}…`)
