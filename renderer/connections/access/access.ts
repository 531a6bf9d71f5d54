import type { ConnectorAccess } from '#contract/connectors/access.ts'
import type { ConnectionTarget } from '#contract/connectors/availability.ts'

export const MAX_TARGETS = 500

type Lists = Pick<ConnectorAccess, 'bots' | 'groups'>
const listOf = { bot: 'bots', group: 'groups' } as const satisfies Record<ConnectionTarget['kind'], keyof Lists>

export const isListed = (access: Lists, { kind, id }: ConnectionTarget): boolean => access[listOf[kind]].includes(id)

/** Open to every Bot, which leaves the lists without meaning. */
export const everyone = ({ mode }: Pick<ConnectorAccess, 'mode'>): boolean => mode !== 'selected'

/** Groups have to be chosen by name: what is open to everyone shows them as off. */
export const accessIsOn = (access: ConnectorAccess, target: ConnectionTarget): boolean =>
  everyone(access) ? target.kind === 'bot' : isListed(access, target)

export const isFull = (access: ConnectorAccess, kind: ConnectionTarget['kind']): boolean => !everyone(access) && access[listOf[kind]].length >= MAX_TARGETS

/** The same with one Bot or group switched over. "Everyone" becomes the given Bots by name. */
export function flipAccess(access: ConnectorAccess, botIds: readonly string[], { kind, id }: ConnectionTarget): ConnectorAccess {
  const { bots, groups } = everyone(access) ? { bots: [...botIds], groups: [] } : access
  const flipped = (list: readonly string[]): string[] => (list.includes(id) ? list.filter((other) => other !== id) : [...list, id])
  return { mode: 'selected', bots: kind === 'bot' ? flipped(bots) : [...bots], groups: kind === 'group' ? flipped(groups) : [...groups] }
}

interface Named {
  readonly id: string
}

/** Whom an access stands for, as far as they are known. */
export function resolveAccess<Bot extends Named, Group extends Named>(access: ConnectorAccess, bots: readonly Bot[], groups: readonly Group[]): { bots: readonly Bot[]; groups: readonly Group[] } {
  if (everyone(access)) return { bots, groups: [] }
  return { bots: bots.filter(({ id }) => access.bots.includes(id)), groups: groups.filter(({ id }) => access.groups.includes(id)) }
}

/** The rows of a page with those that are selected elsewhere, and the selected ones that nobody knows. */
export function withSelected<Row extends Named>(page: readonly Row[], known: readonly Row[], selected: readonly string[]): { rows: readonly Row[]; missing: readonly string[] } {
  const listed = new Set(page.map(({ id }) => id))
  const rows = [...page, ...known.filter(({ id }) => selected.includes(id) && !listed.has(id))]
  return { rows, missing: selected.filter((id) => rows.every((row) => row.id !== id)) }
}
