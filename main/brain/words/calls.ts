/*
 * Holds the sentences that a model reads when a call was refused, stopped, unreadable or repeated,
 * or when a permission came later. The fixed texts are in both English and Chinese; the functions
 * put in an error, a site or a count. `notAllowed` is looked up by the policy's reason and covers
 * only some of them, so a lookup can give undefined and needs a text to fall back on. Where a text
 * says that nothing ran, the model may take the step as not done, so use those words only for
 * calls that were held back before they began.
 */
import type { PolicyReason } from '#contract/approvals/reasons.ts'

/** By what decided; the other calls are refused without a reason. */
const notAllowed: Partial<Record<PolicyReason, string>> = {
  plan_readonly: '当前话题为只读规划模式，此操作不会执行；切换到执行模式后重试 / This topic is in read-only Plan mode; switch to execution mode before retrying this operation',
  permission_never: 'The settings never allow this, so nothing ran. / 设置中禁止此操作，没有执行。',
  protected_path: 'This place is closed to Bots, so nothing ran. / 此位置不对 Bot 开放，没有执行。',
  readonly_workplace: 'This folder may only be read, so nothing ran. / 此文件夹只读，没有执行。',
  domain_not_allowed: 'This site is not among those that Bots may reach here, so nothing ran. / 此网站不在允许访问的范围内，没有执行。',
  host_ssh_not_enabled: 'The person has not opened this SSH host to Bots, which they can do in the permission settings, so nothing ran. / 用户没有对 Bot 开放这个 SSH 主机（可在权限设置中开放），没有执行。',
  host_ssh_identity_required: 'The person has yet to choose a key for this SSH host in the permission settings, so nothing ran. / 用户还没有在权限设置中为这个 SSH 主机选择密钥，没有执行。',
  host_ssh_unsupported_configuration: 'The SSH configuration of this host can\'t be used here, so nothing ran. / 此处无法使用这个主机的 SSH 配置，没有执行。',
  host_ssh_unsupported_syntax: 'SSH hosts of the person are reached only by a command line that is one plain call, such as ssh host \'command\', so nothing ran. / 只有单独一条 ssh 命令（如 ssh host \'command\'）才能连接用户的 SSH 主机，没有执行。',
  host_ssh_unsupported_target: 'This SSH host is open only with the user of its configuration, so nothing ran. / 这个 SSH 主机只能以配置中的用户连接，没有执行。',
  docker_permission_required: 'The person has not opened Docker to Bots, which they can do in the permission settings, so nothing ran. / 用户没有对 Bot 开放 Docker（可在权限设置中开放），没有执行。',
  docker_unsupported: 'Docker is open only to a command line that is one plain call of it, such as docker ps, so nothing ran. / 只有单独一条 docker 命令才能使用 Docker，没有执行。',
  docker_secret_unsupported: 'Secrets can\'t be handed to Docker, so nothing ran. / 不能把密钥交给 Docker，没有执行。',
  docker_network_unsupported: 'Only the Docker that the person chose is open here, so nothing ran: leave out the options that name another. / 此处只能使用用户选择的 Docker，没有执行。请去掉指定其他 Docker 的选项。',
  docker_endpoint_unavailable: 'The person\'s Docker is not running, so nothing ran. / 用户的 Docker 没有运行，没有执行。',
  privilege_escalation_denied: 'Bots never act as the administrator, so nothing ran. / Bot 不能以管理员身份操作，没有执行。',
  outside_sandbox_strict: 'The settings let no command run outside the sandbox, so nothing ran. / 设置中不允许命令在隔离之外运行，没有执行。',
  outside_sandbox_no_block: 'The sandbox has not stopped this very command here, so nothing ran. Run it in the sandbox first. / 隔离没有阻止过这条命令，没有执行。请先在隔离中运行。',
  vesk_manager_main_only: 'Only the main Bot can do this, so nothing ran. / 只有主 Bot 可以这样做，没有执行。',
  user_confirmation_required: 'This needs a person\'s word, and nobody can be asked here, so nothing ran. / 这一步需要用户确认，但此处无法询问，没有执行。',
  changed: 'What was to be done had changed before it was allowed, so nothing ran. Look again and retry. / 在获得允许之前情况已发生变化，没有执行。请重新查看后再试。',
}

/** Why a tool call did not run, or should not be made again. */
export const calls = {
  refused: 'Tool approval failed / 无法完成工具审批',
  nobodyDecides: 'Nobody can give this permission yet, so nothing ran. / 目前无法授予此权限，没有执行。',
  notAuthorized: 'Tool was not authorized / 工具未获授权',
  stopped: 'Stopped / 已停止',
  tooSlow: 'The permission check took too long (the computer is busy), so nothing ran. Nothing was refused: try the same step again. / 权限检查超时（电脑太忙），这一步没有执行，也没有被拒绝，请再试一次。',
  // The escapes are doubled for the template literal: four backslashes here are two in the text,
  // and \\n reaches the model as a backslash and an n. With one level less, the model would be
  // shown a real line break and a bare quote, the very things that it is told to avoid. The error
  // stands in both languages, so a long one counts twice. The halves are joined into one line,
  // with a slash between them.
  unreadable: (error: string): string => [
    `工具参数不是合法的 JSON，没有执行（${error}）。字符串里的反斜杠要写成 \\\\、换行写成 \\n、双引号写成 \\"；内容很长时分几次写。`,
    `The tool arguments were not valid JSON, so nothing ran (${error}). In strings write a backslash as \\\\, a newline as \\n and a double quote as \\"; split very long content into several calls.`,
  ].join('/ '),
  notStarted: 'The command could not be started, so nothing ran. / 无法启动命令，没有执行。',
  denied: 'The person did not allow this, so nothing ran. Do not try to reach the same in another way: go on without it, or ask them. / 用户没有允许这一步，没有执行。不要换别的方式去做同一件事，请继续其他工作或询问用户。',
  unanswered: 'Nobody answered whether this may be done, so nothing ran. / 没有人确认这一步，没有执行。',
  allowedLater: 'The person has now allowed the step that waited for their answer. Do it again exactly as before, and then go on with your work. / 用户现在允许了之前等待确认的那一步。请原样再做一次，然后继续工作。',
  // Names the site in both languages, so either half is enough by itself. Unlike `allowedLater` it
  // doesn't ask for the step exactly as before, only for the one that could not reach the site.
  siteAllowed: (site: string): string =>
    `The person has now allowed ${site}. Do the step again that could not reach it, and then go on with your work. / 用户现在允许访问 ${site}。请重做之前无法访问它的那一步，然后继续工作。`,
  notAllowed,
  // The brackets set this apart from a tool's own output. It doesn't say that nothing ran, because
  // these calls did give results; it asks for another course instead. The count goes in as given,
  // and the wording has no singular, so it suits counts from 2 on: 3 reads as "3 times in a row".
  repeated: (times: number): string =>
    `[The same call has given the same result ${times} times in a row. Do something else, or answer with what you know.]`,
}
