import { resolve } from 'node:path'

/** What is known at one place of a command: where it may be, and what variables hold. */
export interface Scope {
  /** More than one after a change of folder that may have failed; nothing when it is unknown. */
  readonly folders: readonly string[] | undefined
  /** Without a text, a variable may hold anything. */
  readonly variables: ReadonlyMap<string, string | undefined>
}

/** What holds after something that may or may not have run. */
export function either(before: Scope, after: Scope): Scope {
  const names = new Set([...before.variables.keys(), ...after.variables.keys()])
  const isSame = (name: string): boolean => before.variables.get(name) === after.variables.get(name)
  return {
    folders: before.folders && after.folders && [...new Set([...before.folders, ...after.folders])],
    variables: new Map([...names].map((name) => [name, isSame(name) ? before.variables.get(name) : undefined])),
  }
}

export const assigned = (scope: Scope, name: string, value: string | undefined): Scope => ({
  ...scope,
  variables: new Map(scope.variables).set(name, value),
})

export function changedFolder(scope: Scope, path: string | undefined): Scope {
  const folders = path === undefined ? undefined : resolvePath(scope, path)
  return { ...assigned(assigned(scope, 'OLDPWD', undefined), 'PWD', folders?.length === 1 ? folders[0] : undefined), folders }
}

/** Every place that a path may mean; nothing when that can't be told. */
export function resolvePath({ folders }: Scope, path: string): string[] | undefined {
  if (path.startsWith('/')) return [resolve(path)]
  return folders?.map((folder) => resolve(folder, path))
}
