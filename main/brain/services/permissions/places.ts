import { homedir } from 'node:os'
import { join } from 'node:path'

import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import { closedPlaces, protectedPlaces } from '#platform/sandbox/places.ts'

import type { Brain } from '../../brain.ts'
import type { RunRequest } from '../../engine/runContext.ts'
import { type Workplace, workplaceOf } from '../../tools/workplace.ts'
import { NOTES_FILE } from '../projectNotes/notesFile.ts'
import { skillsFolder } from '../skills/skillsFolder.ts'
import { homeOf } from '../workplace/topicFolders.ts'

/** What a real path is to a Bot at work. */
export type Place =
  | 'workplace' | 'readonly' | 'outside'
  /** What every later run in the main working folder is told. */
  | 'notes'
  /** Its own home, what people sent it and what its commands printed, while it works elsewhere. */
  | 'own'
  /** What it was taught, with all that belongs to it. */
  | 'skill'
  /** What other AI tools keep: a category of its own. */
  | 'aiConfig'
  /** Keys and sign-ins, this program's own data, and what starts programs by itself. Nobody can allow these to a Bot. */
  | 'closed'

const AI_CONFIG = ['.claude', '.claude.json', '.codex', '.gemini', '.cursor', '.copilot', '.config/github-copilot']

/** Runs with the next commit or checkout, whatever a person thought of allowing. */
const GIT_ENTRIES = /(?:^|[/\\])\.git[/\\](?:hooks|config|info[/\\]attributes)(?:$|[/\\])/i

/** A topic's folders and everything around them, by their real paths. */
export class Places {
  readonly workplace: Workplace
  readonly #own: readonly string[]
  readonly #skills: string
  readonly #aiConfig: readonly string[]
  readonly #closed: readonly string[]
  readonly #unwritable: readonly string[]

  constructor(workplace: Workplace, places: Record<'own' | 'aiConfig' | 'closed' | 'unwritable', readonly string[]> & { readonly skills: string }) {
    this.workplace = workplace
    this.#own = places.own
    this.#skills = places.skills
    this.#aiConfig = places.aiConfig
    this.#closed = places.closed
    this.#unwritable = places.unwritable
  }

  of(path: string, access: 'read' | 'write'): Place {
    const lies = (folders: readonly string[]): boolean => folders.some((folder) => isInside(folder, path))
    if (access === 'read' && lies(this.#aiConfig)) return 'aiConfig'
    if (lies([this.#skills])) return 'skill'
    const isOwn = lies(this.#own)
    if (lies(this.#closed) && !isOwn) return 'closed'
    if (access === 'write' && (lies(this.#unwritable) || GIT_ENTRIES.test(path))) return 'closed'
    const root = this.rootOf(path)
    if (root === undefined) return isOwn ? 'own' : 'outside'
    if (access === 'write' && path === join(this.workplace.primary, NOTES_FILE)) return 'notes'
    return this.workplace.readonly.includes(root) ? 'readonly' : 'workplace'
  }

  /** What a sandbox has to hide besides what it always does. */
  get hidden(): readonly string[] {
    return this.#closed
  }

  /** What commands may not change in the working folders. */
  gitEntries(): string[] {
    return this.workplace.writable.flatMap((folder) => [join(folder, '.git', 'hooks'), join(folder, '.git', 'config')])
  }

  /** The working folder around a path: of two that lie in each other, the inner one. */
  rootOf(path: string): string | undefined {
    const { writable, readonly } = this.workplace
    return [...writable, ...readonly].filter((folder) => isInside(folder, path)).sort((a, b) => b.length - a.length)[0]
  }
}

const real = (paths: readonly string[]): Promise<string[]> => Promise.all(paths.map(realTarget))

/** The person's own places change too rarely to be followed anew for each call. */
const surroundings = new WeakMap<RunRequest, Promise<readonly [data: string, aiConfig: string[], closed: string[], unwritable: string[]]>>()

function surroundingsOf(brain: Brain, request: RunRequest) {
  const known = surroundings.get(request) ?? find()
  surroundings.set(request, known)
  return known

  async function find() {
    // A Bot's home is there from its first call on.
    await homeOf(brain, request.bot.id)
    return Promise.all([realTarget(brain.dataDir), real(AI_CONFIG.map((name) => join(homedir(), name))), real(closedPlaces()), real(protectedPlaces())])
  }
}

export async function placesOf(brain: Brain, request: RunRequest): Promise<Places> {
  const { primary, writable, readonly } = workplaceOf(brain, request)
  const [[data, aiConfig, closed, unwritable], first, writableRoots, readonlyRoots] = await Promise.all([surroundingsOf(brain, request), realTarget(primary), real(writable), real(readonly)])
  const given = ['home', 'attachments', 'commands'].map((name) => join(data, 'bots', request.bot.id, name))
  // Folders that this program made for topics lie in its data.
  const own = [...given, ...[...writableRoots, ...readonlyRoots].filter((folder) => folder !== data && isInside(data, folder))]
  return new Places({ primary: first, writable: writableRoots, readonly: readonlyRoots }, { own, skills: skillsFolder(data, request.bot.id), aiConfig, closed: [data, ...closed], unwritable })
}
