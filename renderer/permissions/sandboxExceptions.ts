/*
 * Flattens three lists of the settings into rows of one shape, each carrying the patch that would
 * take it out again. Nothing is changed here: a patch holds the whole list that remains, and
 * applying it is up to the caller. The folder filter runs on the joined rows, which stay in the
 * order writes, local, system.
 */
import type { Settings, SettingsPatch } from '#contract/settings/settings.ts'
import type { Translator } from '#contract/text/translator.ts'

import { systemServiceLabel } from '../wording/systemServices.ts'

export interface SandboxException {
  key: string
  kind: 'writes' | 'local' | 'system'
  folder: string
  program: string
  createdAt: number
  /** What the program may reach. */
  title: string
  /** The settings without it. */
  removal: SettingsPatch
}

/** What programs may do for good although they run isolated: everywhere, or in these folders. */
export function sandboxExceptions(settings: Settings | undefined, t: Translator, folders?: readonly string[]): SandboxException[] {
  // Settings that are not there yet, or that lack a list, count as empty lists.
  const { sandboxAutoWritePaths: writes = [], sandboxAutoLocalServices: local = [], sandboxAutoSystemServices: system = [] } = settings ?? {}
  const all: Omit<SandboxException, 'key'>[] = [
    ...writes.map((entry) => ({ ...entry, kind: 'writes' as const, title: entry.path, removal: { sandboxAutoWritePaths: without(writes, entry) } })),
    ...local.map((entry) => ({ ...entry, kind: 'local' as const, title: entry.target, removal: { sandboxAutoLocalServices: without(local, entry) } })),
    ...system.map((entry) => ({
      ...entry, kind: 'system' as const, title: systemServiceLabel(entry.service, t), removal: { sandboxAutoSystemServices: without(system, entry) },
    })),
  ]
  // The index keeps keys apart when two rows share kind and time. It counts the rows left after
  // filtering, so another choice of folders can change a key.
  return all
    .filter(({ folder }) => !folders || folders.includes(folder))
    .map((exception, index) => ({ ...exception, key: `${exception.kind} ${exception.createdAt} ${index}` }))
}

/**
 * Compares by identity: the entry must be the very object from the list, as a copy would remove
 * nothing.
 */
const without = <Entry>(entries: readonly Entry[], removed: Entry): Entry[] => entries.filter((entry) => entry !== removed)
