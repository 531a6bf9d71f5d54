/*
 * Lets a Bot back its report with evidence. One tool serves two steps: without references it lists
 * the run's commands with their ids, and with references it records them for the run.
 */
import { EvidenceReferencesSchema } from '#contract/receipts/evidenceMethods.ts'

import { services as evidenceOf } from '../../services/evidence/index.ts'
import { evidence as words } from '../../words/evidence.ts'
import { defineTool } from '../tool.ts'

export const tools = {
  delivery_evidence: defineTool({
    group: 'review',
    exposure: 'deferred',
    description: 'When you report work as done, point the person to what backs that: commands that you ran, reviews, and honestly what you could not check. Call it without any references first to see the ids of your commands.',
    schema: EvidenceReferencesSchema,
    attributes: { readOnly: true },
  }, (brain, run) => async (references) => {
    const evidence = evidenceOf(brain)
    // Lists that are absent and lists that are empty count alike, so {} also gives the listing.
    const isEmpty = Object.values(references).every((each) => !each?.length)
    return isEmpty ? words.available(evidence.commandsOf(run)) : words.recorded(await evidence.record(run, references))
  }),
}
