import { join } from 'node:path'

import { root, run } from './run.ts'

/** Builds the program before the tests that start it. By a process of its own, since a build leaves "production" behind, in which React can't be tested. */
export const setup = (): Promise<void> => run(process.execPath, [join(root, 'tools', 'build.ts'), '--if-stale'])
