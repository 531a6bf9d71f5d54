/*
 * Turns group plans into text for the coordinator that proposes them and the members that carry
 * them out. A proposal that fails validation comes back as a list of paths with reasons; an
 * accepted one becomes a briefing per step, then a list of what to mend if the delivered files
 * don't pass, and a closing report for the coordinator. Lookup tables translate checks, failure
 * reasons and step states, and the compiler holds those three complete against the contract types.
 * Optional parts are built as possibly empty values and filtered out before joining.
 */
import type { GroupWorkflowStepStatus } from '#contract/groups/workflow.ts'
import type { DeliveryItem } from '#contract/receipts/delivery.ts'
import type { Acceptance, Deliverable } from '#contract/skills/delivery.ts'

/**
 * What a step left behind, shared by the briefing of later steps and the closing report.
 */
interface Written {
  readonly title: string
  readonly files: readonly string[]
  /** What its member said at the end. */
  readonly summary?: string | undefined
}

/**
 * All that a member is told about its step, since the briefing is built from this alone. A null
 * goal drops the part about the person's request, and an empty before drops the part about earlier
 * work.
 */
export interface StepBrief {
  readonly plan: string
  readonly goal: string | null
  readonly title: string
  readonly task: string
  readonly deliverables: readonly Deliverable[]
  readonly acceptance: readonly Acceptance[]
  readonly before: readonly Written[]
  /** What a review found in the member's own work. */
  readonly findings?: readonly string[] | undefined
}

/**
 * Each sentence goes on from a file's path and a colon, so it speaks of the file as "it". The
 * satisfies clause makes a check kind without a sentence a type error.
 */
const checks = {
  exists: () => 'it is there and not empty',
  sections: () => 'it has all its sections',
  citations: () => 'it lists its sources under a heading "Sources", and every mark such as [1] leads to one of them',
  // Without a number one source is asked for, and the noun follows it: 1 gives "1 source", 3 gives
  // "3 sources".
  minCitations: ({ min = 1 }) => `it lists at least ${min} ${min === 1 ? 'source' : 'sources'} under a heading "Sources"`,
  sectionsSourced: () => 'each of its sections names a source',
  tableColumns: ({ columns = [] }) => `it has a table with the columns ${columns.join(', ')}`,
  hasChart: () => 'it has a chart',
  fileNaming: () => 'its name is exactly the one given',
  gbt7714: () => 'it lists its sources under a heading "参考文献" in the form of GB/T 7714',
  verdict: () => 'it ends with a line "Verdict: PASS" or "Verdict: FAIL", and after FAIL with a list of what has to be mended, an item each',
  // The only check that the person decides, so its text has to say what to look at.
  manual: ({ text = '' }) => `the person judges: ${text}`,
} as const satisfies Record<Acceptance['check'], (item: Acceptance) => string>

/**
 * Describes one file with its sections and checks, such as "- report.md with the sections Risks:
 * it is there and not empty; it has all its sections".
 */
const fileLine = ({ id, path, sections = [] }: Deliverable, acceptance: readonly Acceptance[]): string => {
  // The acceptance list covers the whole step, so it is narrowed by deliverable id first;
  // otherwise a file would be given the checks of its neighbours.
  const wanted = acceptance.filter(({ deliverable }) => deliverable === id).map((item) => checks[item.check](item))
  return `- ${path}${sections.length > 0 ? ` with the sections ${sections.join(', ')}` : ''}: ${wanted.join('; ')}`
}

/**
 * Each phrase follows the name of the deliverable. As with the checks, a new reason in the
 * contract doesn't compile until it has words here.
 */
const reasons = {
  missing_file: 'is not there', wrong_location: 'is in the wrong folder', empty_file: 'is empty', missing_sections: 'lacks sections', no_sources: 'names no sources',
  unresolved_citations: 'refers to sources that it does not list', too_few_citations: 'has too few sources', section_unsourced: 'has sections without a source',
  missing_columns: 'lacks columns', no_chart: 'has no chart', unreadable: 'can\'t be read', needs_human: 'waits for the person', invalid_output_name: 'has another name',
  invalid_citation_format: 'has sources in another form', verdict_missing: 'has no verdict',
} as const satisfies Record<NonNullable<DeliveryItem['reason']>, string>

/**
 * Adds what is missing and where the file was found, if known: "- report lacks sections: Risks" or
 * "- report is in the wrong folder (notes/report.md)". Without a reason it says just "fails".
 */
const failure = ({ deliverable, reason, missing, location }: DeliveryItem): string =>
  `- ${deliverable ?? ''} ${reason ? reasons[reason] : 'fails'}${missing.length > 0 ? `: ${missing.join(', ')}` : ''}${location ? ` (${location.actual})` : ''}`

/**
 * Keyed by the message of a validation issue, one of which is a whole sentence instead of a code.
 * Such keys have to match the validator's text exactly. The type is open, so a missing entry is no
 * compile error; the lookup in invalid then shows the raw message.
 */
const issues: Readonly<Record<string, string>> = {
  plan_duplicate_id: 'this id is used twice',
  plan_dependency_missing: 'it depends on itself or on a step that is not in the plan',
  plan_dependency_cycle: 'its dependencies form a circle',
  plan_output_collision: 'another step writes the same file: give each its own path',
  plan_automatic_check_required: 'nothing but the person checks this file: add at least a check "exists"',
  plan_manual_text_required: 'say in "text" what the person is to judge',
  acceptance_manual_text_required: 'say in "text" what the person is to judge',
  plan_deliverable_missing: 'it names no deliverable of its step',
  plan_sections_missing: 'the deliverable has to name its "sections" for this check',
  plan_type_mismatch: 'this check can\'t read a file of that kind',
  plan_input_reference_invalid: 'it names no deliverable of a step in "dependsOn"',
  plan_size_invalid: 'the plan is too long',
  'Dependency references exceed step context limit': 'it depends on too many files to be told of all: let fewer steps come together here, or shorten the paths',
}

/**
 * Written for a reader outside the program: blocked, for instance, means that the step waits for
 * the person.
 */
const states = {
  waiting: 'waits for others', ready: 'about to begin', running: 'at work', passed: 'done', failed: 'failed', blocked: 'waits for the person', skipped: 'left out',
} as const satisfies Record<GroupWorkflowStepStatus, string>

/** What coordinators and members read about the plans of their group. */
export const groupPlans = {
  // Joins the path with dots so that the model can find the place in its own call: steps, 1, owner
  // reads "steps.1.owner". Indexes in it count from zero.
  invalid: (found: readonly { readonly path: readonly PropertyKey[]; readonly message: string }[]): string =>
    `The plan was not proposed. Mend this and call again:\n${found.map(({ path, message }) => `- ${path.join('.')}: ${issues[message] ?? message}`).join('\n')}`,
  onlyCoordinator: 'Only the coordinator of a group can propose a plan, and only in the group\'s own conversation.',
  // Covers both no match and several matches, which is why it asks for an id: a name may not be
  // unique.
  noOwner: (owner: string, members: readonly string[]): string => `No member or several fit "${owner}". Name one by its id: ${members.join(', ')}.`,
  // Offers a way on without the method: describing the wanted result in the step itself.
  noMethod: (method: string, member: string): string => `${member} has no method "${method}". Leave it out, and say in "deliverables" and "acceptance" what the step has to leave behind.`,
  outside: (path: string): string => `"${path}" lies outside the main working folder. Name a path in it.`,
  tooMany: 'This is the last of the plans that the group may make for one request, and it did not work out. Do the rest yourself, or tell the person what stands in the way.',
  proposed: 'The person sees the plan and decides. The program then lets the members work, and you are woken when it has ended. Your turn ends here.',

  /** The pages know these words and show their own. */
  handedOver: 'Group plan handed to the program / 群计划已交给程序',
  memberLeft: {
    code: 'group_plan_member_left',
    message: { zh: '群组里已经没有其中某个步骤的负责人。', en: 'The group no longer has the member that one of the steps is for.' },
  },
  // Numbers the steps from 1. A null goal or an empty list of steps is filtered out, so no gap of
  // blank lines stays behind.
  template: (name: string, goal: string | null, steps: readonly string[]): string =>
    [`# ${name}`, goal, steps.map((title, index) => `${index + 1}. ${title}`).join('\n')].filter(Boolean).join('\n\n'),

  // Builds the briefing in a fixed order: the role, the request, the task, findings of a review,
  // earlier work, the files to deliver, and the limits of the step. Parts that don't apply are
  // false, null or undefined and get filtered out before the rest is joined by blank lines. Leave
  // findings undefined for a step that no review sent back.
  step: ({ plan, goal, title, task, deliverables, acceptance, before, findings }: StepBrief): string => [
    `[From the application: you carry out the step "${title}" of your group's plan "${plan}".]`,
    goal && `The person had asked:\n${goal}`,
    `Your step:\n${task}`,
    findings && `A review of this work found the following. Mend it in the files themselves:\n${findings.map((text) => `- ${text}`).join('\n')}`,
    before.length > 0 && `Done before you:\n${before.map(({ title: name, files, summary }) => [`- ${name}: ${files.join(', ')}`, summary].filter(Boolean).join('\n')).join('\n')}`,
    `These files have to be there when you end your turn, at these paths in the main working folder. The program checks them:\n${deliverables.map((file) => fileLine(file, acceptance)).join('\n')}`,
    'Do this step and no other: other members have those. Say at the end in a few sentences what you did and what the next ones should know.',
  ].filter(Boolean).join('\n\n'),
  // Takes the items to be mended, not all that were checked, because each one is worded as a
  // failure.
  returned: (items: readonly DeliveryItem[]): string => `Your last attempt was checked and is not complete. What you wrote is still there; mend this:\n${items.map(failure).join('\n')}`,
  again: 'An earlier attempt at this step did not come to its end. Look at what is there before you repeat anything.',
  // The closing bracket is added after the join, so that it encloses the second sentence too when
  // there are uncertain calls, and still ends the text when there are none. Those calls are named
  // because repeating one that took effect could do its work twice.
  resumed: (uncertain: readonly string[]): string => [
    '[From the application: your work on this step was interrupted and goes on now. Look at what is there and go on where it stopped, without repeating what is done.',
    uncertain.length > 0 && `Nobody knows whether these calls took effect: ${uncertain.join(', ')}. Find out before you make them again.`,
  ].filter(Boolean).join(' ') + ']',
  // Gives the whole plan in one line, with steps as "Draft (Ada): at work" and semicolons between
  // them.
  state: (plan: string, steps: readonly { readonly title: string; readonly owner: string; readonly status: GroupWorkflowStepStatus }[]): string =>
    `The group carries out the plan "${plan}"; the program does that, and the person decides what it asks them. ${steps.map(({ title, owner, status }) => `${title} (${owner}): ${states[status]}`).join('; ')}`,
  // The opening instruction comes first, then a block per step with its files, its member's last
  // words and open objections. A skipped step says "left out" in place of its files. The summary
  // and the objections vanish when empty, and blank lines separate the blocks.
  ended: (plan: string, steps: readonly (Written & { readonly owner: string; readonly isSkipped: boolean; readonly objections: readonly string[] })[]): string => [
    `[From the application: all steps of the plan "${plan}" have ended. Tell the person what came of it, first what matters most to them. Name the files, and say plainly what was left out or is not good yet. Don't do the work again.]`,
    ...steps.map(({ title, owner, files, summary, isSkipped, objections }) => [
      `${title} (${owner})${isSkipped ? ', left out' : `: ${files.join(', ')}`}`, summary, objections.length > 0 && `A review still objects: ${objections.join('; ')}`,
    ].filter(Boolean).join('\n')),
  ].join('\n\n'),
}
