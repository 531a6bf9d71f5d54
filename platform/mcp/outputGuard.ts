/*
 * Cuts the text of a tool's result to a byte limit and a line limit. The blocks are first put in
 * order, then prefix, text, suffix and footer are measured as one text. What fits goes back block
 * by block; what doesn't is cut a second time, to make room for a notice, and comes back as one
 * text block with the pictures behind it. The raw result goes a separate way with a byte limit of
 * its own, so it takes no room from the text. Nothing is kept between calls.
 */
import { boundMcpResult } from './boundResult.ts'
import type { McpBlock } from './resultContent.ts'
import { bytesOf, linesOf, sizeText, type TextLimits, truncateHead, type Truncation } from './truncateHead.ts'

export const DEFAULT_MCP_OUTPUT_MAX_BYTES = 50 * 1024
export const DEFAULT_MCP_OUTPUT_MAX_LINES = 2000
export const DEFAULT_MCP_DETAILS_MAX_BYTES = 16 * 1024

const MAX_MIME_TYPE = 100

export interface McpOutputGuardOptions extends Partial<TextLimits> {
  readonly enabled?: boolean
  readonly detailsMaxBytes?: number
  readonly prefix?: string
  readonly suffix?: string
  /** Comes after everything else, if there is room for it. */
  readonly footer?: string
  /** Stands in for a result without any text. */
  readonly emptyTextFallback?: string
  /** Kept for those who look into a call, as far as it is small enough. */
  readonly rawMcpResult?: unknown
}

/** How much of a text was left out. */
export interface OutputGuard extends Omit<Truncation, 'text' | 'truncated'> {
  readonly truncated: true
  /**
   * The original counts cover prefix, suffix and footer too, and the returned ones include the
   * notice. Pictures are in neither.
   */
  readonly originalBytes: number
  readonly returnedBytes: number
  readonly originalLines: number
  readonly returnedLines: number
  readonly imageBlocksPassedThrough?: number
}

export interface GuardedMcpOutput {
  readonly content: readonly McpBlock[]
  readonly outputGuard?: OutputGuard
  readonly mcpResult?: unknown
}

/**
 * Nothing but a literal false turns the guard off; a missing setting or any other value leaves it
 * on.
 */
export const resolveMcpOutputGuardOptions = (settings?: { readonly outputGuard?: unknown }): McpOutputGuardOptions => ({
  enabled: settings?.outputGuard !== false,
  maxBytes: DEFAULT_MCP_OUTPUT_MAX_BYTES,
  maxLines: DEFAULT_MCP_OUTPUT_MAX_LINES,
  detailsMaxBytes: DEFAULT_MCP_DETAILS_MAX_BYTES,
})

/**
 * Leaves absent fields out altogether instead of setting them to undefined.
 */
export const guardedMcpDetails = ({ outputGuard, mcpResult }: GuardedMcpOutput): Pick<GuardedMcpOutput, 'outputGuard' | 'mcpResult'> => ({
  ...(outputGuard && { outputGuard }),
  ...(mcpResult !== undefined && { mcpResult }),
})

/** Lets no more text of a tool's result into a Bot's context than it has room for, and says what is missing. */
export async function guardMcpOutput(blocks: readonly McpBlock[], options: McpOutputGuardOptions = {}): Promise<GuardedMcpOutput> {
  const { enabled = true, maxBytes = DEFAULT_MCP_OUTPUT_MAX_BYTES, maxLines = DEFAULT_MCP_OUTPUT_MAX_LINES, detailsMaxBytes = DEFAULT_MCP_DETAILS_MAX_BYTES } = options
  const { prefix = '', suffix = '', footer = '', rawMcpResult } = options
  const content = normalized(blocks, options.emptyTextFallback)
  const whole = withAffixes(content, prefix, suffix + footer)
  // Without the guard the raw result is passed on whole as well, whatever its size.
  if (!enabled) return { content: whole, ...(rawMcpResult !== undefined && { mcpResult: rawMcpResult }) }

  // May give undefined when the limit has no room even for a summary; the field is then left out
  // below.
  const mcpResult = rawMcpResult === undefined ? undefined : await boundMcpResult(rawMcpResult, detailsMaxBytes)
  const details = mcpResult === undefined ? {} : { mcpResult }
  const text = prefix + textOf(content) + suffix
  // The footer is measured along with the rest, so a text that would fit without it can still be
  // cut.
  const truncation = truncateHead(text + footer, { maxBytes, maxLines })
  if (!truncation.truncated) return { content: whole, ...details }

  const { preview, returned } = shorten(text, footer, truncation)
  // Once the text is cut, it is a single block, so pictures that stood between texts move behind
  // it.
  const images = content.filter(({ type }) => type === 'image')
  // These tell of the first cut, against the full limits; outputLines and outputBytes come from
  // the second one, in `shorten`.
  const { truncatedBy, totalLines, totalBytes, lastLinePartial, firstLineExceedsLimit } = truncation
  return {
    content: [{ type: 'text', text: returned }, ...images],
    outputGuard: {
      truncated: true, originalBytes: totalBytes, returnedBytes: bytesOf(returned), originalLines: totalLines, returnedLines: linesOf(returned),
      truncatedBy, totalLines, totalBytes, outputLines: preview.outputLines, outputBytes: preview.outputBytes, lastLinePartial, firstLineExceedsLimit,
      maxLines, maxBytes, ...(images.length > 0 && { imageBlocksPassedThrough: images.length }),
    },
    ...details,
  }
}

/** As much of the text as fits beside the notice, and beside the footer where there is room for that. */
function shorten(text: string, footer: string, truncation: Truncation): { preview: Truncation; returned: string } {
  const { maxBytes, maxLines } = truncation
  // Written with the counts of the first cut, which are at least as large as those of the second,
  // so the final notice needs no more room than is set aside here.
  const notice = `\n\n${formatTruncationNotice(truncation)}`
  // Strictly less, so that at least one byte and one line remain for the text; otherwise the
  // footer is dropped.
  const hasRoom = bytesOf(notice + footer) < maxBytes && linesOf(notice + footer) < maxLines
  const end = hasRoom ? footer : ''
  // With a limit of 10 lines the notice counts as 3, its two line breaks included, which leaves 7
  // for the text. Joined they make 9, since the last line of the text and the start of the notice
  // share one.
  const preview = truncateHead(text, {
    maxBytes: Math.max(0, maxBytes - bytesOf(notice + end)),
    maxLines: Math.max(0, maxLines - linesOf(notice + end)),
  })
  const { outputLines, outputBytes } = preview
  return { preview, returned: `${preview.text}\n\n${formatTruncationNotice({ ...truncation, outputLines, outputBytes })}${end}` }
}

export function formatTruncationNotice({ firstLineExceedsLimit, truncatedBy, outputLines, totalLines, totalBytes, maxLines, maxBytes }: Truncation): string {
  // Has to be asked first: a first line that is too long is also cut by bytes, and would otherwise
  // get the last, vaguer reason.
  const reason = firstLineExceedsLimit
    ? `First line exceeds ${sizeText(maxBytes)} limit`
    : truncatedBy === 'lines'
      ? `Truncated: showing ${outputLines} of ${totalLines} lines (${maxLines} line limit)`
      : `Truncated: ${outputLines} lines shown (${sizeText(maxBytes)} limit)`
  return `[MCP text output truncated: original ${totalLines.toLocaleString()} lines / ${sizeText(totalBytes)}. ${reason}.]`
}

const textOf = (blocks: readonly McpBlock[]): string => blocks.flatMap((block) => (block.type === 'text' ? block.text : [])).join('\n')

/**
 * Makes sure that an empty result still says something. A fallback also goes before pictures that
 * come without text; with no fallback such pictures stay alone.
 */
function normalized(blocks: readonly McpBlock[], fallback = ''): McpBlock[] {
  if (blocks.length === 0) return [{ type: 'text', text: fallback || '(empty result)' }]
  const clean = blocks.map((block) => (block.type === 'image' ? { ...block, mimeType: mimeTypeOf(block.mimeType) } : block))
  return fallback && textOf(clean) === '' ? [{ type: 'text', text: fallback }, ...clean.filter(({ type }) => type === 'image')] : clean
}

/**
 * Limited to 100 characters. Anything that is no string, or is blank after trimming, becomes
 * 'image/png'.
 */
const mimeTypeOf = (value: unknown): string => (typeof value === 'string' && value.trim().slice(0, MAX_MIME_TYPE)) || 'image/png'

/**
 * Works on a copy and replaces changed blocks, so the given ones stay as they are. An index of -1
 * finds no block, and the affix becomes a text block of its own: the prefix in front, the suffix
 * at the end.
 */
function withAffixes(blocks: readonly McpBlock[], prefix: string, suffix: string): McpBlock[] {
  const changed = [...blocks]
  const add = (index: number, at: number, change: (text: string) => string): void => {
    const block = changed[index]
    if (block?.type === 'text') changed[index] = { ...block, text: change(block.text) }
    else changed.splice(at, 0, { type: 'text', text: change('') })
  }
  if (prefix) add(changed.findIndex(({ type }) => type === 'text'), 0, (text) => prefix + text)
  // Searched after the prefix is in place: for a lone picture with '<' and '>' the suffix joins
  // the new first block, which gives '<>' before the picture.
  if (suffix) add(changed.findLastIndex(({ type }) => type === 'text'), changed.length, (text) => text + suffix)
  return changed
}
