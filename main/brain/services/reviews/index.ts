/*
 * Registers the Reviews class as a service, marked to come first.
 */
import { defineService } from '../../brain.ts'
import { Reviews } from './reviews.ts'

export const services = defineService((brain) => new Reviews(brain), { isFirst: true })
