/**
 * The conditions of the two indexes of messages that carry something of a plan. A query must hold one of them, written
 * like this, to be served by its index.
 */
export const hasPlan = "json_extract(usage, '$.groupPlan') IS NOT NULL"
export const hasPlanEvent = `(json_extract(usage, '$.groupWorkflowDecision') IS NOT NULL
  OR json_extract(usage, '$.groupPlanLimit') IS NOT NULL
  OR json_extract(usage, '$.groupPlanConclusion') IS NOT NULL
  OR json_extract(usage, '$.groupPlanDone') IS NOT NULL)`
