import type { TurnFile } from '#contract/changes/turn.ts'

const slashed = (path: string): string => path.replaceAll('\\', '/').replace(/^\.\//, '')

/** The one file that a name means, whole or from any folder on; nothing where it could be several. */
export function namedFile(files: readonly TurnFile[], name: string): TurnFile | undefined {
  const wanted = slashed(name)
  if (wanted === '' || wanted.endsWith('/')) return undefined
  const there = files.filter(({ kind }) => kind !== 'delete')
  const exact = there.find(({ path, displayPath }) => slashed(path) === wanted || displayPath === wanted)
  if (exact) return exact
  const [found, ...others] = there.filter(({ path }) => slashed(path).endsWith(`/${wanted}`))
  return others.length === 0 ? found : undefined
}
