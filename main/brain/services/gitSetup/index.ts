/*
 * Makes `GitSetup` a service, so that callers share one installation state.
 */
import { defineService } from '../../brain.ts'
import { GitSetup } from './gitSetup.ts'

export const services = defineService(() => new GitSetup())
