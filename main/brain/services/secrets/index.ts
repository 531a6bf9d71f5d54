/*
 * Defines the service as one `UserSecrets` built on the brain.
 */
import { defineService } from '../../brain.ts'
import { UserSecrets } from './userSecrets.ts'

export const services = defineService((brain) => new UserSecrets(brain))
