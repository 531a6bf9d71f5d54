const MAX_LENGTH = 256 * 1024

/** For a tool's `prepare`: some models write an argument that is an object as JSON text. */
export const parseJsonTextArguments = (...names: readonly string[]) => (input: unknown): unknown => {
  if (typeof input !== 'object' || input === null || Array.isArray(input)) return input
  const parsed = Object.entries(input).flatMap(([name, value]) => {
    const object = names.includes(name) && typeof value === 'string' && value.length <= MAX_LENGTH ? parseObject(value) : undefined
    return object ? [[name, object] as const] : []
  })
  return parsed.length > 0 ? { ...input, ...Object.fromEntries(parsed) } : input
}

function parseObject(text: string): object | undefined {
  try {
    const value: unknown = JSON.parse(text)
    return typeof value === 'object' && value !== null && !Array.isArray(value) ? value : undefined
  } catch {
    return undefined
  }
}
