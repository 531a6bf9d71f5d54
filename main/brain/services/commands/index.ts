/*
 * Defines the service through which a brain's Commands are reached.
 */
import { defineService } from '../../brain.ts'
import { Commands } from './commands.ts'

export const services = defineService((brain) => new Commands(brain))
