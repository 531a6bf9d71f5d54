import { defineService } from '../../brain.ts'
import { Asking } from './asking.ts'
import { Assignments } from './assignments.ts'
import { type MemberWork, startMemberWork } from './memberWork.ts'
import { Pauses } from './pauses.ts'

/** Lets the Bots of a group work together. */
export const services = defineService((brain) => {
  const assignments = new Assignments(brain)
  return {
    work: (work: MemberWork) => startMemberWork(brain, work),
    assignments,
    asking: new Asking(brain),
    pauses: new Pauses(brain, assignments),
  }
})
