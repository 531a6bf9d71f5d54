/**
 * Describes how a caller follows one turn in a group's topic: group, topic and cycle together find
 * its runs, tasks and plans, and a run's id then tells how that run stands or marks it as stopped.
 */
export interface AcpRoot {
  id: string
  path: string
  device: string
  inode: string
}

/** What an editor that drives a group's topic needs to know of its work. */
export interface GroupAcpRepo {
  roots(topicId: string): AcpRoot[] | undefined
  /**
   * Throws on an empty list.
   */
  setRoots(topicId: string, roots: AcpRoot[]): void
  previousTopic(topicId: string): string | undefined
  /** The first value stays. */
  setPreviousTopic(topicId: string, previousId: string): void
  runIds(groupId: string, topicId: string, cycleId: string): string[]
  executionTasks(rootRunId: string): { id: string; botId: string; conversationId: string; runId: string | null; status: string }[]
  tasks(groupId: string, topicId: string, cycleId: string): { id: string; botId: string; status: string }[]
  workflowIds(groupId: string, topicId: string, cycleId: string): string[]
  completion(runId: string): boolean
  /**
   * Undefined while the coordinator has concluded nothing; "unknown" when its latest conclusion
   * can't be read or names another cycle.
   */
  planConclusion(topicId: string, workflowRunId: string, cycleId: string): 'completed' | 'incomplete' | 'unknown' | undefined
  planPublished(topicId: string, workflowRunId: string): boolean
  approvalPending(runId: string): boolean
  backgroundActive(runId: string): boolean
  stopped(runId: string): boolean
  stop(runId: string): void
}
