/*
 * Checks the schemas for run boundaries, session files, questions and to-do lists by parsing plain
 * objects. The boundary cases start from one valid snapshot and change parts of it, so a refusal
 * points to the rule that the changed part breaks.
 */
import { describe, expect, it } from 'vitest'

import { UserQuestionSchema } from './question.ts'
import { TodoItemsSchema, TodoPauseSchema } from './todo.ts'
import { SessionFileSchema, WorkspaceSnapshotSchema } from './workspace.ts'

const root = (id: string, role: string, path: string) => ({ id, role, path, canonicalPath: path, device: '1', inode: '2' })
const readonlyId = crypto.randomUUID()
const workspace = {
  boundaryVersion: 1,
  conflict: 'none',
  roots: [root('home', 'primary', '/a')],
  revision: 0,
  primaryId: 'home',
  primaryPath: '/a',
  readRoots: ['/a'],
  writeRoots: ['/a'],
  denyWriteRoots: [] as string[],
}
/**
 * A readonly folder has to appear in three lists together: as a root, as readable and as denied
 * for writing.
 */
const withReference = {
  ...workspace,
  roots: [...workspace.roots, root(readonlyId, 'readonly', '/b')],
  readRoots: ['/a', '/b'],
  denyWriteRoots: ['/b'],
}
/**
 * The source is readonly but not in `denyWriteRoots`, because the writable copy lies inside it.
 */
const copyOf = (source: string) => ({
  ...workspace,
  roots: [root('home', 'primary', '/source/wt'), root(readonlyId, 'readonly', source)],
  primaryPath: '/source/wt',
  readonlySource: source,
  readRoots: ['/source/wt', source],
  writeRoots: ['/source/wt'],
})

describe('the boundary of a run', () => {
  it.each([workspace, withReference, copyOf('/source'), { ...workspace, conflict: 'boundary_unverified', writeRoots: [] }])(
    'is consistent: %#',
    (snapshot) => {
      expect(WorkspaceSnapshotSchema.safeParse(snapshot).success).toBe(true)
    },
  )

  // Each row breaks a single rule and leaves the others satisfied. For `/sour`, the lists still
  // agree, but `/source/wt` does not lie below `/sour/`.
  it.each([
    ['a conflict with something to write', { ...workspace, conflict: 'boundary_unverified' }],
    ['a reference that may be written', { ...withReference, writeRoots: ['/a', '/b'] }],
    ['a reference that is not denied', { ...withReference, denyWriteRoots: [] }],
    ['something to write outside', { ...workspace, writeRoots: ['/c'] }],
    ['another primary path', { ...workspace, primaryPath: '/c' }],
    ['two primaries', { ...withReference, roots: [...workspace.roots, root(readonlyId, 'primary', '/b')], denyWriteRoots: [] }],
    ['one id for two folders', { ...withReference, roots: [...workspace.roots, root('home', 'readonly', '/b')] }],
    ['a source that only begins alike', copyOf('/sour')],
  ])('refuses %s', (_, snapshot) => {
    expect(WorkspaceSnapshotSchema.safeParse(snapshot).success).toBe(false)
  })
})

// `bots/../sessions/1.jsonl` fits the pattern for relative paths, so this row covers the separate
// check for dot names.
it.each([
  ['/a/session.jsonl', true],
  ['bots/ada/sessions/1.jsonl', true],
  ['bots/../sessions/1.jsonl', false],
  ['bots/ada/sessions/a/b', false],
  ['sessions/ada/bots/1', false],
])('the session file %s: %s', (file, isValid) => {
  expect(SessionFileSchema.safeParse(file).success).toBe(isValid)
})

const option = (id: string) => ({ id, label: id, description: id })
const question = { prompt: 'Which?', options: [option('a'), option('b')], recommendedId: 'a' }

// Each part replaces fields of the valid question: too few options, a repeated id, the reserved id
// `custom`, and a recommendation that is not offered.
it.each([
  { options: [option('a')] },
  { options: [option('a'), option('a')] },
  { options: [option('a'), option('custom')] },
  { recommendedId: 'c' },
])('a question is refused with %j', (part) => {
  // The unchanged question must pass first, or the refusal below could have another cause.
  expect(UserQuestionSchema.safeParse(question).success).toBe(true)
  expect(UserQuestionSchema.safeParse({ ...question, ...part }).success).toBe(false)
})

it('keeps to-do items apart, and questions to pauses that need the person', () => {
  const item = { id: '1', title: 'a', status: 'pending' }
  expect(TodoItemsSchema.safeParse([item, item]).error?.issues[0]?.message).toBe('Duplicate todo item id')
  expect(TodoPauseSchema.safeParse({ reason: 'needs_user', summary: 'a', question }).success).toBe(true)
  // Only the reason differs from the accepted pause above, so the error must come from the pairing
  // of reason and question.
  const { error } = TodoPauseSchema.safeParse({ reason: 'blocked', summary: 'a', question })
  expect(error?.issues).toMatchObject([{ message: 'todo_pause_question_reason', path: ['question'] }])
})
