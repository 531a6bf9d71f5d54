/*
 * Puts together the parts that let Bots of a group work with one another, and offers them as one
 * service for each Brain.
 */
import { defineService } from '../../brain.ts'
import { Asking } from './asking.ts'
import { Assignments } from './assignments.ts'
import { FolderChoices } from './folderChoices.ts'
import { type MemberWork, startMemberWork } from './memberWork.ts'
import { Pauses } from './pauses.ts'
import { Results } from './results.ts'

/** Lets the Bots of a group work together. */
export const services = defineService((brain) => {
  // One Results and one Assignments are shared with Pauses, so that pausing and resuming act on
  // the same objects that the rest of the service uses.
  const results = new Results(brain)
  const assignments = new Assignments(brain, results)
  return {
    work: (work: MemberWork) => startMemberWork(brain, work),
    assignments,
    choices: new FolderChoices(brain),
    asking: new Asking(brain),
    pauses: new Pauses(brain, assignments, results),
  }
})
