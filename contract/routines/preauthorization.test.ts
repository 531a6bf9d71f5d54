/*
 * Checks which scopes each category accepts for a routine, one table row per pair, with rows on
 * both sides of a limit.
 */
import { expect, test } from 'vitest'

import { RoutinePreauthInputSchema } from './preauthorization.ts'

/**
 * The defaults make a valid scope, so programs(201) can fail only by its count and programs(1,
 * 'a') only by its relative root.
 */
const programs = (count: number, root = '/a') => ({ kind: 'programs', programs: Array.from({ length: count }, (_, index) => `p${index}`), root })

test.each([
  ['web', { kind: 'domain', domain: 'a.example' }, true],
  ['web', { kind: 'web_read' }, false],
  ['run_command', programs(200), true],
  ['run_command', programs(201), false],
  ['run_command', programs(1, 'a'), false],
  ['run_command', { kind: 'secret', name: 'KEY' }, false],
  ['read_file', { kind: 'workplace', root: '/a' }, false],
  ['list_dir', { kind: 'folder', path: '/a' }, true],
  ['read_messages', { kind: 'folder', path: '/a' }, false],
  ['computer', { kind: 'apps', apps: ['a'] }, true],
])('a routine may be allowed %s with %j beforehand: %s', (category, scope, isValid) => {
  const { success, error } = RoutinePreauthInputSchema.safeParse({ category, scope })
  expect(success).toBe(isValid)
  // Reading the message shows that the refinement refused the pair, not an earlier mismatch in its
  // shape.
  if (!isValid) expect(error?.issues[0]?.message).toBe('Unsupported preauthorization scope')
})
