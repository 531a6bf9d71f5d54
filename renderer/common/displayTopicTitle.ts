/** What the brain calls a topic that begins with forwarded messages, in both languages at once. */
const forwarded = /^Forwarded chat \/ 转发聊天(?:记录)?$/

/** A topic in which a workflow runs is named after its call; only the workflow's name says something. */
const workflowRuns = [
  /^运行(?:工作流|常用计划)「(?<name>[^「」\r\n]+)」(?:[ \t]*\(v[1-9]\d*\))?(?:\s*参数[:：].*)?\s*$/,
  /^Run (?:workflow|saved plan) "(?<name>[^"\r\n]+)"(?:[ \t]*\(v[1-9]\d*\))?(?:\s*Parameters:.*)?\s*$/,
]

/** A topic's title as people read it. */
export function displayTopicTitle(title: string, forwardedTitle: string): string {
  if (forwarded.test(title)) return forwardedTitle
  return workflowRuns.map((run) => run.exec(title)?.groups?.['name']).find(Boolean) ?? title
}
