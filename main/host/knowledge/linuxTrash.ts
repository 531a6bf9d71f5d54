/*
 * Moves a file into a trash folder by renaming it, with a description of where it came from and
 * when. The home trash is tried first; if the file lies on another mount, the trash shared by that
 * disk's users comes next and then one named after the user ID. Before a move, the folders are
 * claimed and checked and the description is written. An abort seen before the rename leaves the
 * file where it was.
 */
import { randomUUID } from 'node:crypto'
import { lstat, mkdir, open, readFile, realpath, rename, rm } from 'node:fs/promises'
import { isAbsolute, join, relative } from 'node:path'

import { errorCode, unlessMissing } from '#platform/base/systemError.ts'

export interface TrashPlaces {
  readonly home: string
  /** Where the person's programs keep their data, when that is chosen. */
  readonly dataHome: string | undefined
  readonly signal: AbortSignal
  /** The system's table of mounts, as the kernel writes it. */
  readonly mounts?: () => Promise<string>
}

/**
 * In a folder with this bit, users can't remove or rename each other's entries.
 */
const STICKY = 0o1000
/**
 * The permission bits of group and others. 0o700 has none of them, while 0o770 leaves 0o070 and is
 * refused.
 */
const SHARED = 0o077

/** Moves a file into a trash that file managers show: that of the home folder, else one on the file's own disk. */
export async function trashOnLinux(path: string, { home, dataHome, signal, mounts = mountTable }: TrashPlaces): Promise<void> {
  const user = process.getuid?.()
  if (user === undefined) throw new Error('Trash requires a user ID')
  const data = dataHome && isAbsolute(dataHome) ? dataHome : join(home, '.local', 'share')
  const move = (trash: string, oldPath: string): Promise<void> => moveInto(trash, { path, oldPath, user, signal })
  try {
    await mkdir(data, { recursive: true, mode: 0o700 })
    return await move(join(data, 'Trash'), path)
  } catch (error) {
    // An abort lands here as well and must not start another attempt.
    signal.throwIfAborted()
    const table = await mounts()
    const mount = mountRoot(path, table)
    // The data folder may be a link to another disk, so its real place is compared.
    const sameDisk = mount === mountRoot(await realpath(data).catch(() => data), table)
    // A mount point can't be renamed away. Otherwise EXDEV, the error for a rename across file
    // systems, outweighs the table; any other error on the same mount is final.
    if (mount === path || (errorCode(error) !== 'EXDEV' && sameDisk)) throw error
    // Relative to the disk, the entry stays right wherever the disk is mounted next.
    const oldPath = relative(mount, path)
    const shared = join(mount, '.Trash')
    const status = await lstat(shared).catch(() => undefined)
    if (status?.isDirectory() && status.mode & STICKY) {
      try {
        return await move(join(shared, String(user)), oldPath)
      } catch {
        signal.throwIfAborted()
      }
    }
    await move(join(mount, `.Trash-${user}`), oldPath)
  }
}

const mountTable = (): Promise<string> => readFile('/proc/self/mountinfo', 'utf8')

/** The mount that holds a path. */
export function mountRoot(path: string, table: string): string {
  // The fifth field is the mount point. The empty last line has none and drops out.
  const points = table.split('\n').flatMap((line) => line.split(' ')[4] ?? [])
  // A space is written as \040, octal for 32, and must be decoded before comparing. The added
  // slash keeps '/m/disk' from matching '/m/disk2/a', and the longest match is the innermost
  // mount.
  return points
    .map((point) => point.replaceAll(/\\([0-7]{3})/g, (_, octal: string) => String.fromCharCode(Number.parseInt(octal, 8))))
    .filter((point) => path === point || path.startsWith(point.endsWith('/') ? point : `${point}/`))
    .reduce((longest, point) => (point.length > longest.length ? point : longest), '/')
}

interface Move {
  readonly path: string
  readonly oldPath: string
  readonly user: number
  readonly signal: AbortSignal
}

async function moveInto(trash: string, { path, oldPath, user, signal }: Move): Promise<void> {
  signal.throwIfAborted()
  const [files, descriptions] = [join(trash, 'files'), join(trash, 'info')]
  // The parent comes first, because claimFolder doesn't create missing parents.
  for (const folder of [trash, files, descriptions]) await claimFolder(folder, user)
  const name = randomUUID()
  const description = join(descriptions, `${name}.trashinfo`)
  await using file = await open(description, 'wx', 0o600)
  try {
    // A rename would silently replace a file of that name.
    if (await unlessMissing(lstat(join(files, name)))) throw new Error('The name is taken')
    // Written before the move, so that no file lands in the trash without its origin. If a later
    // step fails, the description is removed again.
    await file.writeFile(trashInfo(oldPath, new Date()))
    signal.throwIfAborted()
    await rename(path, join(files, name))
  } catch (error) {
    await rm(description, { force: true })
    throw error
  }
}

/** What others can write to could give the file away, or another in its place. */
async function claimFolder(folder: string, user: number): Promise<void> {
  // A folder that exists is no error here; the checks below apply to it just as to a new one.
  await mkdir(folder, { mode: 0o700 }).catch((error: unknown) => {
    if (errorCode(error) !== 'EEXIST') throw error
  })
  const status = await lstat(folder)
  if (!status.isDirectory() || status.uid !== user || status.mode & SHARED) throw new Error('Invalid Trash directory')
}

function trashInfo(oldPath: string, at: Date): string {
  const two = (number: number): string => String(number).padStart(2, '0')
  const day = [at.getFullYear(), two(at.getMonth() + 1), two(at.getDate())].join('-')
  const time = [at.getHours(), at.getMinutes(), at.getSeconds()].map(two).join(':')
  // Encoded part by part to keep the slashes: 'my disk/a.md' becomes 'my%20disk/a.md'.
  return `[Trash Info]\nPath=${oldPath.split('/').map(encodeURIComponent).join('/')}\nDeletionDate=${day}T${time}\n`
}
