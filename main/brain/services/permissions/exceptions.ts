import type { Approval } from '#contract/approvals/approval.ts'
import type { Settings } from '#contract/settings/settings.ts'

import type { Brain } from '../../brain.ts'
import type { ActOf } from './act.types.ts'

/** What the person allowed commands for good beyond what the sandbox lets all of them do. */
export interface Exceptions {
  /** Nothing that the sandbox has stopped may run outside of it. */
  readonly isStrict: boolean
  /** Commands that are to run outside the sandbox, each time after a question. */
  readonly commands: NonNullable<Settings['sandboxOutsideCommands']>
  /** Commands that do so without one, each in its folder. */
  readonly direct: NonNullable<Settings['sandboxAutoOutsideCommands']>
  readonly writes: NonNullable<Settings['sandboxAutoWritePaths']>
  readonly localServices: NonNullable<Settings['sandboxAutoLocalServices']>
  readonly systemServices: NonNullable<Settings['sandboxAutoSystemServices']>
}

export const exceptionsOf = (settings: Settings): Exceptions => ({
  isStrict: settings.strictSandbox ?? false,
  commands: settings.sandboxOutsideCommands ?? [],
  direct: settings.sandboxAutoOutsideCommands ?? [],
  writes: settings.sandboxAutoWritePaths ?? [],
  localServices: settings.sandboxAutoLocalServices ?? [],
  systemServices: settings.sandboxAutoSystemServices ?? [],
})

/** The programs that a command starts, and the working folder in which it does. */
export type Programs = Pick<ActOf<'command'>, 'root'> & { readonly programs: readonly string[] }

/** Of a command that can't be understood, nobody knows the programs. */
export const programsOf = ({ root, analysis }: Pick<ActOf<'command'>, 'root' | 'analysis'>): Programs => ({ root, programs: analysis.incomplete ? [] : analysis.programs })

/** The exceptions that every program of a command has. */
export function exceptionsFor<Entry extends { readonly folder: string; readonly program: string }>(entries: readonly Entry[], { root, programs }: Programs, valueOf: (entry: Entry) => string): string[] {
  const here = entries.filter(({ folder }) => folder === root)
  const [first, ...others] = programs.map((program) => new Set(here.filter((entry) => entry.program === program).map(valueOf)))
  return first ? [...first].filter((value) => others.every((values) => values.has(value))) : []
}

const MAX_EXCEPTIONS = 256

/** Adds what an answer allows for good; of too many, the oldest go. */
export function rememberExceptions(brain: Brain, { category, facts, grantScope, directRunRemember }: Approval, isDirectRun: boolean): void {
  const { store } = brain
  const exceptions = exceptionsOf(store.settings.get())
  const createdAt = Date.now()
  const valuesOf = (kind: 'write' | 'network'): string[] => facts.filter((fact) => fact.kind === kind).map(({ value }) => value)
  const forEach = <Value extends object>(values: readonly Value[]) =>
    grantScope?.kind === 'programs' ? grantScope.programs.flatMap((program) => values.map((value) => ({ folder: grantScope.root, program, ...value, createdAt }))) : []
  const add = <Entry extends { readonly createdAt: number }>(known: readonly Entry[], added: readonly Entry[]): Entry[] => {
    const nameOf = (entry: Entry): string => JSON.stringify({ ...entry, createdAt: 0 })
    const names = new Set(added.map(nameOf))
    return [...known.filter((entry) => !names.has(nameOf(entry))), ...added].slice(-MAX_EXCEPTIONS)
  }
  const direct = isDirectRun && directRunRemember
  const settings = store.settings.set({
    ...(direct && { sandboxAutoOutsideCommands: add(exceptions.direct, [{ pattern: direct.program, folder: direct.folder, source: 'user', createdAt }]) }),
    ...(category === 'run_command' && !direct && { sandboxAutoWritePaths: add(exceptions.writes, forEach(valuesOf('write').map((path) => ({ path })))) }),
    ...(category === 'web' && { sandboxAutoLocalServices: add(exceptions.localServices, forEach(valuesOf('network').map((target) => ({ target })))) }),
  })
  store.database.afterCommit(() => brain.emit('settings.changed', settings))
}
