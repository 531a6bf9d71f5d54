/*
 * Defines the service that makes a Compaction from its brain.
 */
import { defineService } from '../../brain.ts'
import { Compaction } from './compaction.ts'

export const services = defineService((brain) => new Compaction(brain))
