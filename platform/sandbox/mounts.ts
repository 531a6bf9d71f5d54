import { stat } from 'node:fs/promises'
import { dirname } from 'node:path'

import { ExecError } from '../base/execError.ts'
import { isInside } from '../base/isInside.ts'
import { closedPlaces, existing, programPlaces, protectedPlaces, rootEntries, writablePlaces } from './places.ts'
import type { SandboxRules } from './sandbox.types.ts'

type Access = 'read' | 'write' | 'hide'

/**
 * The file system that the command sees, as arguments for bubblewrap: it begins with nothing, and each place is added.
 * `own` are the sandbox's own mounts.
 */
export async function mountArguments(rules: SandboxRules, searchPath: string, own: readonly string[]): Promise<string[]> {
  const [{ links, folders, others }, given, opened, closed] = await Promise.all([
    rootEntries(),
    existing(rules.writable),
    existing(rules.readable ?? []),
    existing([...closedPlaces(), ...(rules.hidden ?? [])]),
  ])
  if (given.length < rules.writable.length) throw new ExecError('file_not_found', 'path_canonicalization_failed')
  // The sandbox has a root folder of its own, in which nobody can put anything.
  const writable = await writablePlaces(given.filter((path) => path !== '/'))
  const readable = opened.flatMap((path) => (path === '/' ? others : [path]))
  const isWritable = (path: string): boolean => writable.some((root) => isInside(root, path))
  const programs = await existing([...folders, ...programPlaces(searchPath), rules.cwd])
  const protectedInside = (await existing(protectedPlaces())).filter(isWritable)

  // What comes later decides about the same place.
  const places = new Map<string, Access>()
  for (const path of [...programs, ...given]) if (path !== '/' && !isWritable(path)) places.set(path, 'read')
  for (const path of writable) places.set(path, 'write')
  for (const path of [...protectedInside, ...readable]) places.set(path, 'read')
  for (const path of closed) places.set(path, 'hide')

  // A folder is always mounted before what lies in it.
  const ordered = [...places].sort(([a], [b]) => a.length - b.length)
  const mounts = await Promise.all(ordered.map(async ([path, access]) => mount(path, access, ordered)))
  return [
    '--tmpfs', '/', '--dir', '/run', '--dir', '/var', '--symlink', '/tmp', '/var/tmp',
    ...(rules.temporary ? ['--bind', rules.temporary, '/tmp'] : ['--perms', '1777', '--tmpfs', '/tmp']),
    ...links.flatMap(([name, target]) => ['--symlink', target, name]),
    ...mounts.flatMap(({ now }) => now),
    ...devices, '--proc', '/proc', ...kernelSettings, ...own,
    // Only now, as mounts in such a folder have to make their places first.
    ...mounts.flatMap(({ last = [] }) => last), '--remount-ro', '/',
  ]
}

/**
 * Without terminals: for those bubblewrap would need a second namespace for users, and from outside nobody but the
 * administrator could then reach the servers that a command starts.
 */
const devices = [
  '--tmpfs', '/dev', '--dir', '/dev/shm',
  ...['null', 'zero', 'full', 'random', 'urandom', 'tty'].flatMap((name) => ['--dev-bind', `/dev/${name}`, `/dev/${name}`]),
  '--symlink', '/proc/self/fd', '/dev/fd',
  ...['stdin', 'stdout', 'stderr'].flatMap((name, index) => ['--symlink', `/proc/self/fd/${index}`, `/dev/${name}`]),
]

/** To the kernel, the administrator in a sandbox is the administrator: these would let one start programs outside of it. */
const kernelSettings = ['sys', 'sysrq-trigger', 'irq', 'bus', 'fs', 'acpi', 'scsi', 'mtrr']
  .flatMap((name) => ['--ro-bind-try', `/proc/${name}`, `/proc/${name}`])

interface Mount {
  readonly now: readonly string[]
  readonly last?: readonly string[]
}

async function mount(path: string, access: Access, places: readonly [string, Access][]): Promise<Mount> {
  const [, around = 'hide'] = places.findLast(([folder]) => folder !== path && isInside(folder, path)) ?? []
  // Each mount costs every command time, and a cover over what isn't visible anyway would tell that it exists.
  if (access === around) return { now: [] }
  if (access === 'read') return { now: ['--ro-bind', path, path] }
  if (access === 'write') return { now: ['--bind', path, path, ...pinned(path, places)] }
  const isFolder = (await stat(path)).isDirectory()
  return isFolder ? { now: ['--tmpfs', path], last: ['--remount-ro', path] } : { now: ['--ro-bind', '/dev/null', path] }
}

/**
 * A folder that may not be changed could be moved away together with the one around it, and replaced. The kernel moves
 * nothing on which something is mounted, even where another mount lies over it; so the folders between are mounted on
 * themselves, and the writable folder once more over them.
 */
function pinned(root: string, places: readonly [string, Access][]): string[] {
  const between = new Set<string>()
  for (const [path, access] of places) {
    if (access !== 'read' || !isInside(root, path)) continue
    for (let folder = dirname(path); folder.length > root.length; folder = dirname(folder)) between.add(folder)
  }
  if (between.size === 0) return []
  return [...[...between].sort((a, b) => a.length - b.length).flatMap((folder) => ['--ro-bind', folder, folder]), '--bind', root, root]
}
