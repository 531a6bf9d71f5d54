/*
 * Opens a cited note through an Obsidian link, or shows it in its folder when the link would not
 * lead to it. The note is proved to be the recorded file, the way to open it is chosen, the brain
 * confirms, and the proof is repeated, since files can change during those waits. Identity rests
 * on the device and inode numbers in the request. Failures leave as RpcError with a fixed reason,
 * so the text of system errors stays here.
 */
import type { BigIntStats } from 'node:fs'
import { lstat, readFile, realpath } from 'node:fs/promises'
import { basename, extname, isAbsolute, join, relative, resolve, sep } from 'node:path'

import { MAX_PATH_LENGTH } from '#contract/common/path.ts'
import type { HostMethods } from '#contract/host/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Params, ResultInput } from '#contract/rpc/tables.ts'
import { unlessMissing } from '#platform/base/systemError.ts'

import { type Computer, MAX_LIST_BYTES, pathOf, vaultEntries, vaultLists } from './places.ts'

const TIMEOUT_MS = 15_000
const MAX_VAULTS = 200
const NOTES = ['.md', '.markdown', '.txt', '.pdf', '.docx']

type OpenNote = Params<HostMethods, 'host.knowledge.openNote'>
type Opened = ResultInput<HostMethods, 'host.knowledge.openNote'>
type Fallback = Extract<Opened, { method: 'revealed' }>['fallbackReason']

export interface NoteOpener extends Computer {
  /** Whether the brain still wants it. */
  readonly confirm: () => Promise<unknown>
  readonly openUrl: (url: string) => Promise<void>
  readonly reveal: (path: string) => Promise<unknown>
  /** Whether the system has an application for Obsidian's links; fails where it can't tell. */
  readonly hasObsidian: () => Promise<boolean>
  readonly signal: AbortSignal
}

/** Opens the very note that a Bot cited, or shows it in its folder. What has changed since is refused, also while this runs. */
export async function openKnowledgeNote(request: OpenNote, opener: NoteOpener): Promise<Opened> {
  // Joins the caller's abort with the time limit. It is looked at between steps, so a step under
  // way ends first.
  const deadline = AbortSignal.any([opener.signal, AbortSignal.timeout(TIMEOUT_MS)])
  try {
    const before = await prove(request)
    // Reading the lists comes before the second proof, to keep the time between that proof and the
    // opening short.
    const fallback = await fallbackFor(request, before, opener)
    deadline.throwIfAborted()
    await opener.confirm()
    deadline.throwIfAborted()
    const now = await prove(request)
    if (now.vault !== before.vault || now.note !== before.note) throw changed()
    deadline.throwIfAborted()
    if (!fallback) {
      await opener.openUrl(obsidianLink(now)).catch(() => fail('internal', 'knowledge_reference_unknown'))
      return { opened: true, method: 'obsidian' }
    }
    await opener.reveal(now.note).catch((error: unknown) => {
      const unsupported = error instanceof Error && error.message === 'path_reveal_unsupported'
      return unsupported ? fail('unsupported', 'knowledge_reference_unsupported') : fail('internal', 'knowledge_reference_unknown')
    })
    return { opened: true, method: 'revealed', fallbackReason: fallback }
  } catch (error) {
    // An RpcError already has its reason. Any other error counts as cancelled once the deadline
    // has fired, and as unsupported before.
    if (error instanceof RpcError) throw error
    return deadline.aborted ? fail('internal', 'knowledge_open_cancelled') : fail('unsupported', 'knowledge_reference_unsupported')
  }
}

interface Target {
  readonly vault: string
  readonly note: string
}

/** Follows the recorded way to the note, on which no link may lie. */
async function prove({ vault, note }: OpenNote): Promise<Target> {
  const folder = resolve(vault.path)
  const root = await statusOf(folder)
  // lstat shows a link just at the last part of the path; the real path also reveals one further
  // up.
  if (!root.isDirectory() || !isSame(root, vault) || await realpath(folder) !== folder) throw changed()
  const segments = note.relativePath.split('/')
  // The leading dot rules out '.', '..' and hidden names. On Windows a backslash inside a segment
  // would add a level that the walk below doesn't check.
  const isPlain = segments.every((segment) => segment !== '' && !segment.startsWith('.') && !segment.includes(sep) && !segment.includes('\0'))
  if (!isPlain || !NOTES.includes(extname(note.relativePath).toLowerCase())) throw invalid()
  let path = folder
  // For 'a/b/c.md' this checks 'a' and 'a/b'. A link is no directory to lstat, so it ends the
  // walk.
  for (const segment of segments.slice(0, -1)) {
    path = join(path, segment)
    if (!(await statusOf(path)).isDirectory()) throw invalid()
  }
  path = join(path, segments.at(-1) ?? '')
  const file = await statusOf(path)
  // A file with a second hard link is also reachable by another path, perhaps outside the vault.
  if (!file.isFile() || file.nlink !== 1n) throw invalid()
  if (!isSame(file, note)) throw changed()
  // Looks at the whole path once more, as a folder could have become a link after its turn in the
  // loop.
  if (await realpath(path) !== path) throw invalid()
  return { vault: folder, note: path }
}

/** Why Obsidian would not open this note, if so: it finds a vault by its name alone. */
async function fallbackFor({ preferReveal }: OpenNote, { vault, note }: Target, opener: NoteOpener): Promise<Fallback | undefined> {
  if (preferReveal || extname(note).toLowerCase() !== '.md') return 'document_file'
  // When the system can't tell, the link is still tried.
  if (!(await opener.hasObsidian().catch(() => true))) return 'obsidian_unavailable'
  const vaults = await configuredVaults(opener)
  if (!vaults) return 'obsidian_unavailable'
  // The link carries just the last part of the vault's path, so '/a/Notes' and '/b/Notes' look
  // alike in it. A single namesake must still be this very vault; with none, undefined differs
  // from it and gives 'not_in_obsidian'.
  const namesakes = vaults.filter((path) => basename(path) === basename(vault))
  if (namesakes.length > 1) return 'duplicate_vault'
  return namesakes[0] === vault ? undefined : 'not_in_obsidian'
}

/** All vaults that Obsidian knows, or nothing when its lists can't be trusted to name them all. */
async function configuredVaults(computer: Computer): Promise<string[] | undefined> {
  const paths: string[] = []
  let found = false
  try {
    for (const list of vaultLists(computer)) {
      const status = await unlessMissing(lstat(list))
      if (!status) continue
      // One doubtful list voids the rest, since it could hide a vault of the same name.
      if (!status.isFile() || status.size > MAX_LIST_BYTES) return undefined
      const entries = vaultEntries(await readFile(list, 'utf8'))?.map(pathOf)
      // Also ends here when the text is no list, as entries is then undefined. An empty list
      // passes.
      if (!entries?.every(isVaultPath)) return undefined
      // Brings the paths to the form that prove gives the vault, without a trailing slash, so that
      // they can be compared.
      paths.push(...entries.map((path) => resolve(path)))
      found = true
    }
  } catch {
    return undefined
  }
  // found tells an empty list, which leads to 'not_in_obsidian', from no list, which leads to
  // 'obsidian_unavailable'.
  return found && paths.length <= MAX_VAULTS ? [...new Set(paths)] : undefined
}

/**
 * Cc and Cf are the control and the invisible format characters, such as a line break.
 */
const isVaultPath = (path: unknown): path is string =>
  typeof path === 'string' && path.length <= MAX_PATH_LENGTH && isAbsolute(path) && !/[\p{Cc}\p{Cf}]/u.test(path)

/**
 * Vault '/h/Notes' with the note 'a b/c.md' gives vault=Notes and file=a%20b%2Fc.
 */
function obsidianLink({ vault, note }: Target): string {
  const path = relative(vault, note).replaceAll('\\', '/')
  const bare = path.replace(/\.md$/, '')
  // Else Obsidian would take what follows the dot for the kind of the file.
  const file = basename(bare).includes('.') ? path : bare
  return `obsidian://open?vault=${encodeURIComponent(basename(vault))}&file=${encodeURIComponent(file)}`
}

/**
 * Describes a link itself, not its target. A path that can't be read counts as changed.
 */
const statusOf = (path: string): Promise<BigIntStats> =>
  lstat(path, { bigint: true }).catch(() => {
    throw changed()
  })

const isSame = ({ dev, ino }: BigIntStats, { device, inode }: { device: string; inode: string }): boolean =>
  String(dev) === device && String(ino) === inode

const changed = (): RpcError => new RpcError(RpcErrorCodes.invalidParams, 'knowledge_reference_changed')
const invalid = (): RpcError => new RpcError(RpcErrorCodes.invalidParams, 'knowledge_reference_invalid')

function fail(code: 'internal' | 'unsupported', reason: string): never {
  throw new RpcError(RpcErrorCodes[code], reason)
}
