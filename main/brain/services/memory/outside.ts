import { defineService } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'

/** The runs that have read what neither the person nor the Bot has written. */
export const services = defineService(() => new WeakSet<RunContext>())
