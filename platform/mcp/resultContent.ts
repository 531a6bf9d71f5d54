import { isFields, serialized } from './boundResult.ts'

/** What a model can read of a tool's result. */
export type McpBlock =
  | { readonly type: 'text'; readonly text: string }
  | { readonly type: 'image'; readonly data: string; readonly mimeType: string }

/**
 * Decides just the wording of the note; binary data is left out below this size too.
 */
const MAX_BINARY_BYTES = 10 * 1024 * 1024

/** The content of a result that a server gave for a tool call, its structured content last. */
export function resolveMcpResultContent(result: { readonly content?: unknown; readonly structuredContent?: unknown }): McpBlock[] {
  const { content, structuredContent } = result
  const blocks = transformMcpContent(Array.isArray(content) ? content : [])
  // Null counts as absent, but values such as 0 or false are shown.
  if (structuredContent === undefined || structuredContent === null) return blocks
  const structured = serialized(structuredContent, 2)
  return [...blocks, text(blocks.length > 0 ? `structuredContent:\n${structured}` : structured)]
}

/** Takes the data of binary resources out of the given entries, too: nobody could read it, and it may be huge. */
export const transformMcpContent = (content: readonly unknown[]): McpBlock[] => content.map(transform)

const text = (value: string): McpBlock => ({ type: 'text', text: value })

function transform(entry: unknown): McpBlock {
  if (!isFields(entry)) return text(serialized(entry))
  const field = (name: string): string | undefined => stringOf(entry[name])
  switch (entry['type']) {
    case 'text':
      return text(field('text') ?? '')
    case 'image':
      return { type: 'image', data: field('data') ?? '', mimeType: field('mimeType') ?? 'image/png' }
    case 'resource':
      return text(resourceText(entry['resource']))
    case 'resource_link':
      return text(`[Resource Link: ${field('name') ?? field('uri') ?? 'unknown'}]\nURI: ${field('uri') ?? '(no URI)'}`)
    case 'audio':
      return text(`[Audio content: ${field('mimeType') ?? 'audio/*'}]`)
    default:
      return text(serialized(entry))
  }
}

function resourceText(resource: unknown): string {
  const { uri, blob, text: own, mimeType }: Readonly<Record<string, unknown>> = isFields(resource) ? resource : {}
  const title = `[Resource: ${stringOf(uri) ?? '(no URI)'}]`
  // Without binary data the resource's own text is used, then a note if there is no resource at
  // all, and last the resource as JSON.
  if (typeof blob !== 'string' || !isFields(resource)) return `${title}\n${stringOf(own) ?? (resource == null ? '(no content)' : serialized(resource))}`
  const reason = Buffer.byteLength(blob, 'base64') > MAX_BINARY_BYTES ? 'decoded size exceeds 10 MiB' : 'not materialized'
  const note = [title, `Binary content omitted: ${reason}`, `MIME type: ${stringOf(mimeType) ?? 'application/octet-stream'}`].join('\n')
  // This is the caller's own object, so a raw result that holds it loses the data as well and has
  // the note as its text. The size had to be taken before.
  Reflect.deleteProperty(resource, 'blob')
  Reflect.set(resource, 'text', note)
  return note
}

const stringOf = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)
