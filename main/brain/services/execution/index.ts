/*
 * Builds the services of one brain that deal with budgets, plans, subtasks, questions and
 * recovery.
 */
import { defineService } from '../../brain.ts'
import { Budgets } from './budgets.ts'
import { Plans } from './plans.ts'
import { Questions } from './questions.ts'
import { Recovery } from './recovery.ts'
import { Subtasks } from './subtasks.ts'

/** How Bots work beyond one answer. */
export const services = defineService((brain) => {
  const budgets = new Budgets(brain)
  // Shares the `Budgets` object handed out below, so that one has to exist first.
  const subtasks = new Subtasks(brain, budgets)
  return { budgets, plans: new Plans(brain), subtasks, questions: new Questions(brain), recovery: new Recovery(brain) }
}, { isFirst: true })
