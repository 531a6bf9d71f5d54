/*
 * Answers the requests of the changes views with fixed data, with no repository or disk behind
 * them. One call joins two peers, puts a handler for each method on one of them and returns the
 * other, so a view's request goes through a real pair of peers. The answers are built from lists
 * made once when the module loads, shared by all peers and left unaltered by the handlers. The run
 * id, the ending of a path and the presence of a commit choose between the small, the large and
 * the special cases.
 */
import type { DiffHunk } from '#contract/changes/diff.ts'
import type { ChangeFile } from '#contract/changes/status.ts'
import type { TurnFile } from '#contract/changes/turn.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import type { BrainPeer } from '../base/rpc.ts'
import { connectedPeers } from '../common/testPeers.ts'

/**
 * Fills the last group to 12 digits, so id(900) ends in 000000000900 and the same number gives the
 * same id wherever it is asked for.
 */
const id = (number: number): string => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`
const digest = (number: number): string => String(number).padStart(64, '0')
const root = '/home/ana/site'
const at = '2026-03-04T08:00:00.000Z'

export const exampleRun = id(900)
/** This one changed more than fits a card. */
export const exampleLargeRun = id(901)

/**
 * The facts are spread last, so a caller can override any of the defaults, even the path made from
 * the root.
 */
const file = (displayPath: string, kind: TurnFile['kind'], added: number | null, removed: number | null, facts: Partial<TurnFile> = {}): TurnFile => (
  { path: `${root}/${displayPath}`, displayPath, kind, added, removed, binary: false, diffAvailable: true, ...facts }
)

/**
 * The long migration name does two jobs: it strains the layout, and its ending "restart.ts" is
 * what makes changes.diff answer with the long hunks.
 */
const few = [
  file('README.md', 'modify', 4, 1),
  file('src/routes/login.ts', 'modify', 12, 5),
  file('src/server/sessions/store/database/migrations/2026-03-04-sessions-that-survive-a-restart.ts', 'add', 1240, 0),
  file('src/session.ts', 'modify', 2, 31),
  file('src/sessionInMemory.ts', 'delete', 0, 88),
]
/**
 * Spreads 500 files over 20 folders, 25 in each. Each seventh is an added file with nothing
 * removed: index 7 gives 21 added and 0 removed, index 8 is modified with 24 added and 8 removed.
 */
const many = Array.from({ length: 500 }, (_, index) => file(`src/pages/${index % 20}/Page${index}.tsx`, index % 7 ? 'modify' : 'add', index * 3 % 90, index % 7 ? index % 40 : 0))

const code = (from: number, count: number): string[] =>
  Array.from({ length: count }, (_, index) => `  const row${from + index} = await store.read('sessions', { user: ${from + index}, since: yesterday })`)

/**
 * One start serves both sides. That holds while the hunks before it add as many lines as they
 * remove, as the first one below does with 2 and 2.
 */
const hunk = (index: number, start: number, lines: readonly string[]): DiffHunk => {
  // An unchanged line, which begins with a space, counts on both sides. The first hunk below has 4
  // of these, 2 removed and 2 added, so its header reads "@@ -12,6 +12,6 @@".
  const of = (sign: string): number => lines.filter((line) => line.startsWith(sign) || line.startsWith(' ')).length
  return {
    index, header: `@@ -${start},${of('-')} +${start},${of('+')} @@`, oldStart: start, oldLines: of('-'), newStart: start, newLines: of('+'), lines: [...lines], digest: digest(index),
  }
}

/**
 * Together these two hunks add 2 + 6 = 8 lines and remove 2 + 3 = 5, the totals that changes.diff
 * states; change them together.
 */
const hunks = [
  hunk(0, 12, [
    " import { open } from './database.ts'", ' ', '-const sessions = new Map<string, Session>()', "+const sessions = open<Session>('sessions')", ' ',
    ' /** Signs a person in. */', '-export const sessionTimeout = 5 * 60 * 1000', '+export const sessionTimeout = 30 * 24 * 60 * 60 * 1000',
  ]),
  hunk(1, 60, [' }', ' ', ...code(1, 3).map((line) => `-${line}`), ...code(1, 6).map((line) => `+${line}`), ' ', ' // 会话在重启之后仍然有效']),
]
/** A file of 100,000 lines, half of which were written anew. */
const longHunks = [hunk(0, 1, code(1, 25_000).flatMap((line) => [`-${line}`, `+${line.replace('yesterday', 'today')}`]))]

const oid = (number: number): string => String(number).padStart(40, 'b')
const changed = (path: string, status: ChangeFile['status'], added: number, removed: number): ChangeFile => (
  { path, status, added, removed, binary: false, generated: path.endsWith('lock.json') }
)
/**
 * The order counts: changes.status gives the first three of these as the files of any commit.
 */
const uncommitted = [
  changed('README.md', 'modified', 4, 1),
  { ...changed('docs/budget.xlsx', 'modified', 0, 0), added: null, removed: null, binary: true },
  changed('package-lock.json', 'modified', 812, 340),
  changed('src/routes/login.ts', 'modified', 12, 5),
  changed('src/routes/logout.ts', 'untracked', 18, 0),
  changed('src/session.ts', 'modified', 2, 31),
  changed('src/sessionInMemory.ts', 'deleted', 0, 88),
]
const subjects = ['Keep sessions across restarts', 'Name the page that failed in its message', '修复登录页面的中文标点', 'Begin the site']
/**
 * The first commit gets oid(0), which is also the head that changes.status and changes.remotes
 * report.
 */
const commits = subjects.map((subject, index) => ({ oid: oid(index), author: index % 2 ? 'Ana' : 'Li Wei', email: 'ana@example.com', time: at, subject, files: index + 1 }))

const office = {
  items: [
    { id: '0', kind: 'cell_range' as const, page: 1, name: 'Plan', area: 'B3:C3', before: '1200 80', after: '1350 95', retractable: false },
    { id: '1', kind: 'sheet' as const, page: 2, name: 'Next year', area: null, before: null, after: 'Next year', retractable: false },
  ],
  omitted: 0,
  digest: digest(1),
}

/** Answers what the example changes ask for. */
export function exampleChanges(): BrainPeer {
  const [peer, brain] = connectedPeers(Methods, Events)
  const filesOf = (runId: string) => (runId === exampleRun ? few : many)
  // A checkpoint bears the id of its run, which is why changes.checkpoints.get can take the id it
  // is given for a run id and find the files by it.
  const checkpoint = (runId: string) => ({ id: runId, botId: id(1), runId, root, state: 'available' as const, version: 1, createdAt: at, truncated: false })
  const items = (runId: string) => filesOf(runId).map(({ path, kind }, index) => ({ id: id(1000 + index), path, kind, restorable: true, reason: null }))
  brain.handle('changes.turn', (wanted) => {
    const runId = 'runId' in wanted ? wanted.runId : exampleRun
    const files = filesOf(runId)
    return { runId, botId: id(1), root, files: [...files], total: files.length, truncated: false }
  })
  // The ending of the path alone picks the answer. A spreadsheet is binary and has no hunks, so
  // its changes come in the office part instead.
  brain.handle('changes.diff', ({ path }) => {
    const isLong = path.endsWith('restart.ts')
    if (path.endsWith('.xlsx')) return { path, binary: true, tooLarge: false, unavailable: null, added: null, removed: null, hunks: [], office }
    return { path, binary: false, tooLarge: false, unavailable: null, added: 8, removed: 5, hunks: isLong ? longHunks : hunks }
  })
  // The pretended file has 120 lines. From 118 with a count of 10, min(10, 3) leaves rows 118 to
  // 120; a start past the end gives a negative number, which becomes 0 and so an empty list.
  brain.handle('changes.lines', ({ from, count }) => ({ lines: code(from, Math.max(0, Math.min(count, 121 - from))), total: 120 }))
  brain.handle('changes.checkpoints.forRun', ({ runId }) => [{ ...checkpoint(runId), rootId: 'home' }])
  brain.handle('changes.checkpoints.get', ({ id: runId }) => ({ ...checkpoint(runId), items: items(runId) }))
  brain.handle('changes.checkpoints.restores', () => ({ items: [], nextBefore: null }))
  // Shows both outcomes by the number of items: one alone is restored and the state is done, while
  // with two or more the second is in conflict and so is the whole.
  brain.handle('changes.checkpoints.restore', ({ id: checkpointId, requestId, itemIds }) => ({
    id: requestId, checkpointId, state: itemIds.length > 1 ? 'conflict' as const : 'done' as const, recoveryPath: '/', createdAt: at, updatedAt: at,
    items: itemIds.map((itemId, index) => (index === 1 ? { itemId, state: 'conflict' as const, reason: 'file_changed' as const } : { itemId, state: 'restored' as const, reason: null })),
  }))
  const folder = { id: id(2), name: 'site', path: root, role: 'primary' as const }
  // The limit cuts the files but not the total, so a limit of 3 gives 3 files of 7 and a list can
  // say that it is cut short. With a commit the limit plays no part.
  brain.handle('changes.status', ({ commit, limit = uncommitted.length }) => ({
    root: folder, roots: [folder], author: { name: 'Ana', email: 'ana@example.com' }, files: commit === undefined ? uncommitted.slice(0, limit) : uncommitted.slice(0, 3),
    git: {
      state: 'repo', branch: 'sessions-that-survive', head: oid(0), operation: null, writable: true, readOnlyReason: null, subdirectory: null,
      hooksSkipped: true, writesIsolated: true, upstream: { ahead: 2, behind: 0 },
    },
    total: commit === undefined ? uncommitted.length : 3, nextCursor: null, overflow: false, totals: null, statsPending: false,
  }))
  brain.handle('changes.reviews', () => ({
    runId: id(4), freshness: 'current', reviewerName: 'Critic', findings: [
      { id: id(5), runId: id(4), path: 'src/session.ts', line: 13, endLine: 13, severity: 'bug', message: 'Two windows share one session.', state: 'open', createdAt: at },
    ],
  }))
  brain.handle('changes.watch', () => ({ ok: true }))
  brain.handle('changes.log', () => ({ commits, hasMore: false }))
  brain.handle('changes.refs', ({ kind }) => ({
    refs: (kind === 'branch' ? ['main', 'sessions-that-survive', 'old-login'] : ['v1.0']).map((name, index) => ({ name, oid: oid(index), occupied: name === 'old-login' })),
    next: null, writable: true,
  }))
  brain.handle('changes.remotes', () => ({
    head: oid(0), branch: 'sessions-that-survive', upstream: { remote: 'origin', branch: 'sessions-that-survive' }, writable: true,
    remotes: [{ name: 'origin', fetchHost: 'example.com', pushHost: 'example.com', fetchSupported: true, pushSupported: true }],
  }))
  // Discarding and committing are merely acknowledged: a later changes.status lists the same
  // files, and the commit named here isn't in the log.
  brain.handle('changes.discard', () => ({ ok: true }))
  brain.handle('changes.commit', () => ({ commit: oid(9) }))
  return peer
}
