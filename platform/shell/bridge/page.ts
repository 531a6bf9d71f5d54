/** Defines what the privileged world exposes. Put into pages as its source text, it refers to nothing outside itself. */
export function defineGlobal(name: string, api: unknown): void {
  const freeze = (value: unknown): unknown => {
    if (typeof value === 'object' && value) for (const part of Object.values(value)) freeze(part)
    return Object.freeze(value)
  }
  Object.defineProperty(globalThis, name, { value: freeze(api), enumerable: true })
}
