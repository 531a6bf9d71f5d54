const MAX_LENGTH = 200

/** What a call is about, in one line: most tools take the path, address, command or question first. */
export function summaryOf(input: unknown): string {
  const values = typeof input === 'object' && input !== null ? Object.values(input) : [input]
  const text = values.find((value) => typeof value === 'string') ?? ''
  const line = text.trim().split(/[\r\n]/, 1).join('')
  return line.length > MAX_LENGTH ? `${line.slice(0, MAX_LENGTH - 1)}…` : line
}

/** The file's name or the site, which anybody may see who looks at the screen; of all else nothing. */
export function targetOf(input: unknown): string {
  const { path, url }: { path?: unknown; url?: unknown } = typeof input === 'object' && input !== null ? input : {}
  if (typeof path === 'string') return path.split(/[/\\]/).findLast(Boolean) ?? ''
  return typeof url === 'string' ? (URL.parse(url)?.hostname ?? '') : ''
}
