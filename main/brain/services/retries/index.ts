/*
 * Registers the Retries class as a service of the brain.
 */
import { defineService } from '../../brain.ts'
import { Retries } from './retries.ts'

export const services = defineService((brain) => new Retries(brain))
