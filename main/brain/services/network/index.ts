/*
 * Makes the `Network` of a brain available as a service, registered with `isFirst`.
 */
import { defineService } from '../../brain.ts'
import { Network } from './network.ts'

export const services = defineService((brain) => new Network(brain), { isFirst: true })
