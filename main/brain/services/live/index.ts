/*
 * Creates the service that reports live activity for a brain.
 */
import { defineService } from '../../brain.ts'
import { Live } from './live.ts'

export const services = defineService((brain) => new Live(brain))
