import { runBrain } from './bootstrap.ts'

// Not awaited: one top-level wait would keep the bundler from joining chunks that are always loaded together.
void runBrain(() => import('../runtime.ts'))
