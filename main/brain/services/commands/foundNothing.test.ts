/*
 * Checks that only exit code 1 from a search at the end of the line counts as nothing found.
 */
import { expect, test } from 'vitest'

import { foundNothing } from './foundNothing.ts'

// The bar inside the quotes must not pass for a pipe.
test.each([
  ['grep -rn "a|b" src', 1, true],
  ['cd src && rg TODO', 1, true],
  ['cat log | /usr/bin/grep -i error', 1, true],
  ['git grep main', 1, true],
  ['grep x missing', 2, false],
  ['grep x file && npm test', 1, false],
  ['npm run grep', 1, false],
  ['npm test', 1, false],
])('%s with the exit code %s found nothing: %s', (line, exitCode, isEmpty) => expect(foundNothing(line, exitCode)).toBe(isEmpty))
