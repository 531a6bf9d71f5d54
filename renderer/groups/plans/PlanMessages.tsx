/*
 * Chooses the card for a message from the facts recorded in it.
 */
import { useMemo } from 'react'

import type { Message } from '#contract/chat/message.ts'
import { recordedFact } from '#contract/chat/usage.ts'
import { GroupPlanCardSchema } from '#contract/groups/planCard.ts'
import { GroupWorkflowDecisionSchema } from '#contract/groups/workflow.ts'

import { PlanCard } from './PlanCard.tsx'
import { StepDecision } from './StepDecision.tsx'

/** What the coordinator's message holds of a plan: the plan itself, or a decision that it needs. */
export function PlanMessages({ message, inbox = false }: { message: Message; inbox?: boolean }) {
  // A fact that is absent or has another shape gives undefined instead of throwing. The memo keeps
  // the parsed objects the same for the same message, so the cards don't get new ones on each
  // render.
  const { plan, decision } = useMemo(
    () => ({
      plan: GroupPlanCardSchema.safeParse(recordedFact(message, 'groupPlan')).data,
      decision: GroupWorkflowDecisionSchema.safeParse(recordedFact(message, 'groupWorkflowDecision')).data,
    }),
    [message],
  )
  // If both facts parse, the plan wins.
  if (plan) return <PlanCard messageId={message.id} card={plan} inbox={inbox} />
  return decision ? <StepDecision decision={decision} inbox={inbox} /> : null
}
