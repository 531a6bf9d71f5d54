export interface EnvReader {
  /** The names that have a value. */
  detect(): string[]
  read(name: string): string | undefined
}

/** Gives out the allowed variables as they were at the start. On Windows their names are found in any capitals. */
export function createEnvReader(env: NodeJS.ProcessEnv, allowed: readonly string[], platform: NodeJS.Platform): EnvReader {
  const form = (name: string): string => platform === 'win32' ? name.toUpperCase() : name
  const present = new Map(Object.entries(env).map(([name, value]) => [form(name), value]))
  const values = new Map(allowed.flatMap((name) => {
    const value = present.get(form(name))
    return value ? [[name, value]] : []
  }))
  return { detect: () => [...values.keys()], read: (name) => values.get(name) }
}
