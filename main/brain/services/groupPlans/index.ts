/*
 * Makes the brain's `GroupPlans` available to others as a service.
 */
import { defineService } from '../../brain.ts'
import { GroupPlans } from './groupPlans.ts'

export const services = defineService((brain) => new GroupPlans(brain))
