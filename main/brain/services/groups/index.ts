import { defineService } from '../../brain.ts'
import { type MemberWork, startMemberWork } from './memberWork.ts'

/** Lets the Bots of a group work together. */
export const services = defineService((brain) => ({
  work: (work: MemberWork) => startMemberWork(brain, work),
}))
