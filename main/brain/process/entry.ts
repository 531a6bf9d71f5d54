import { runBrain } from './bootstrap.ts'

await runBrain(() => import('../runtime.ts'))
