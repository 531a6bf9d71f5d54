/*
 * Creates the health service for a brain from its default waiting time.
 */
import { defineService } from '../../brain.ts'
import { Health } from './health.ts'

export const services = defineService((brain) => new Health(brain))
