/*
 * Registers the service that builds the `Permissions` of a brain.
 */
import { defineService } from '../../brain.ts'
import { Permissions } from './permissions.ts'

export const services = defineService((brain) => new Permissions(brain), { isFirst: true })
