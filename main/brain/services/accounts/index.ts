import { defineService } from '../../brain.ts'
import { Accounts } from './accounts.ts'

export const services = defineService((brain) => new Accounts(brain))
