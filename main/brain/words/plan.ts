/*
 * Renders a plan as its goal and one line per step, and holds the sentences that tell a model how
 * its plan stands and why its turn goes on or ends. Every text that shows the steps also names the
 * version, so the model can tell which state it has seen.
 */
import type { TodoPlan } from '#contract/execution/todo.ts'

const marks = { pending: '[ ]', in_progress: '[>]', done: '[x]', cancelled: '[-]' } as const

/**
 * A goal that is empty or not set is filtered out; a step reads "[>] 2: Write tests".
 */
const listed = ({ goal, items }: TodoPlan): string =>
  [goal && `Goal: ${goal}`, ...items.map(({ id, title, status }) => `${marks[status]} ${id}: ${title}`)].filter(Boolean).join('\n')

/** What a model reads about its plan and about why it stops. */
export const plan = {
  mode: 'The person has switched this conversation to planning: look around and plan, and change nothing until they switch back.',
  acting: 'Planning is not switched on in this conversation: do what the person asks for.',
  // With neither goal nor steps, listed gives an empty string, and trimEnd takes off the line
  // break left behind the colon.
  shown: (plan: TodoPlan): string => `${plan.items.length === 0 && !plan.goal ? 'There is no plan' : 'Plan'}, version ${plan.version}:\n${listed(plan)}`.trimEnd(),
  changed: (plan: TodoPlan): string => `Your plan here, as it stands now (version ${plan.version}; the person may have ticked or changed steps):\n${listed(plan)}`,
  outdated: (plan: TodoPlan): string => `The plan has changed since you saw it, so nothing was written. It is now at version ${plan.version}:\n${listed(plan)}`,
  written: ({ version }: TodoPlan): string => `Written. The plan is at version ${version}.`,
  goOn: (open: number): string =>
    `[From the application: your plan still has ${open} open ${open === 1 ? 'step' : 'steps'}. Go on with the next one, tick what is done or cancel what is not needed. If you can't go on now, say why with todo_pause, or ask with ask_user.]`,
  paused: 'Noted. Your turn ends here.',
  asked: 'The person sees your question. Your turn ends here, and their answer begins the next one.',
  nobodyToAsk: 'Nobody can be asked here. Decide yourself, and say in your answer what you assumed.',
  answered: (prompt: string, answer: string): string => `To your question "${prompt}" the person answers: ${answer}`,
}
