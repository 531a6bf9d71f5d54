/*
 * Builds the title and facts of an approval card in Chinese and English. The title follows from
 * the category unless the acts call for a more telling one; the facts are gathered act by act, in
 * the order of the acts. Only titles are translated: both languages share one list of facts, whose
 * warnings are codes and not sentences.
 */
import type { ApprovalFact, ApprovalText } from '#contract/approvals/approval.ts'
import type { ApprovalWarning } from '#contract/approvals/reasons.ts'
import type { Category } from '#contract/permissions/category.ts'
import { DANGERS } from '#platform/commandLine/analyze.ts'

import type { Act } from './act.types.ts'

type Bilingual<Text> = { readonly zh: Text; readonly en: Text }

/** What cards ask, as a person would say it. */
const TITLES: Readonly<Record<Category, Bilingual<string>>> = {
  run_command: { zh: '运行命令', en: 'Run a command' },
  connector: { zh: '使用连接', en: 'Use a connection' },
  computer: { zh: '操作电脑上的应用', en: 'Use an app on this computer' },
  read_file: { zh: '读取文件', en: 'Read a file' },
  list_dir: { zh: '查看文件夹', en: 'Look into a folder' },
  write_file: { zh: '修改文件', en: 'Change files' },
  read_ai_config: { zh: '读取其他 AI 工具的配置', en: 'Read the settings of another AI tool' },
  read_messages: { zh: '读取你的消息', en: 'Read your messages' },
  send_out: { zh: '对外发送内容', en: 'Send something out' },
  web: { zh: '访问网站', en: 'Visit a website' },
  agent_delegation: { zh: '把工作交给外部智能体', en: 'Hand work to an external agent' },
  bot_management: { zh: '管理 Bot 和群组', en: 'Manage Bots and groups' },
  work_dispatch: { zh: '给其他 Bot 或群组派活', en: 'Give work to other Bots or groups' },
  vesk_repair: { zh: '修复卡住的 Bot 或群组', en: 'Repair stuck Bots or groups' },
  settings_change: { zh: '更改设置', en: 'Change settings' },
}
/**
 * This title and the two below stand in for the category's own, where "Visit a website" would say
 * too little.
 */
const PAID: Bilingual<string> = { zh: '使用付费模型', en: 'Use a paid model' }

const SEARCH: Bilingual<string> = { zh: '搜索网页', en: 'Search the web' }
const SERVICE: Bilingual<string> = { zh: '连接这台电脑上的程序', en: 'Reach a program on this computer' }

/** `runsOutside`: without the sandbox. */
export function cardText(category: Category, acts: readonly Act[], runsOutside = false): Bilingual<ApprovalText> {
  // The warning about the sandbox comes last and belongs to the card as a whole, not to one act.
  const facts = [...acts.flatMap(factsOf), ...(runsOutside ? [warning('outside_sandbox')] : [])]
  const isForService = category === 'web' && acts.some((act) => act.kind === 'site' && act.service)
  const isSearch = category === 'web' && acts.some((act) => act.kind === 'site' && act.query !== undefined)
  // The first match wins: paid model, local program, search, then the category. A search that also
  // uses a paid model is titled "Use a paid model", whatever the category; the titles for a
  // program and a search need the category web.
  const titles = acts.some(({ kind }) => kind === 'paidModel') ? PAID : isForService ? SERVICE : isSearch ? SEARCH : TITLES[category]
  return { zh: { title: titles.zh, facts }, en: { title: titles.en, facts } }
}

function factsOf(act: Act): ApprovalFact[] {
  switch (act.kind) {
    case 'read':
    case 'write':
      // A write gets the warning unless it lands in the working folder or the notes. A read shows
      // its path alone.
      return [{ kind: act.kind, value: act.path }, ...(act.kind === 'write' && act.place !== 'workplace' && act.place !== 'notes' ? [warning('outside_workplace_write')] : [])]
    case 'site':
      // A local service is shown by its targets, so localhost with two ports gives two facts;
      // other sites show their host.
      return (act.service?.targets ?? [act.host]).map((value) => ({ kind: 'network', value }))
    case 'paidModel':
      return [{ kind: 'network', value: `${act.provider} / ${act.model}` }]
    case 'connection':
      return [{ kind: 'program', value: act.tool }]
    case 'send':
      // Two facts, by what and to whom. Without a connector's name the tool's stands in.
      return [{ kind: 'program', value: act.connectorName ?? act.tool }, { kind: 'network', value: act.target }]
    case 'command':
      return commandFacts(act)
    default:
      // Acts of the kinds "action" and "secret" add no facts, so a card with nothing else shows
      // its title alone.
      return []
  }
}

function commandFacts({ analysis, cwd, outsideReads, outsideWrites, isBackground, removesRoot, usesNetwork }: Extract<Act, { kind: 'command' }>): ApprovalFact[] {
  // Warnings that follow from the act's own fields and not from the analysis of the line. A pair
  // adds its name only when its condition holds, in this order.
  const also: [ApprovalWarning, boolean][] = [
    ['command_network_confirmation', usesNetwork],
    ['outside_workplace_write', outsideWrites.length > 0],
    ['background_command', isBackground],
    ['remove_workplace_root', removesRoot],
  ]
  // As the administrator it would never run, so no card says so.
  const found = analysis.warnings.filter((name) => name !== 'privilege_escalation')
  // What the analysis found comes before what the fields add.
  const warnings = [...found, ...also.flatMap(([name, isSo]) => (isSo ? [name] : []))]
  return [
    ...analysis.programs.map((value): ApprovalFact => ({ kind: 'program', value })),
    { kind: 'cwd', value: cwd },
    ...outsideReads.map((value): ApprovalFact => ({ kind: 'read', value })),
    ...outsideWrites.map((value): ApprovalFact => ({ kind: 'write', value })),
    ...warnings.map(warning),
  ]
}

/**
 * Decides which warnings are marked as danger. To those of the command analysis it adds two that
 * are raised in this module: removing a working folder and running without the sandbox.
 */
const dangers: ReadonlySet<string> = new Set([...DANGERS, 'remove_workplace_root', 'outside_sandbox'])

/**
 * For other warnings `risk` is left out altogether, not set to a lower value. An
 * `outside_workplace_write` next to `remove_workplace_root` thus gets no mark from the latter, as
 * each is looked up by its own name.
 */
const warning = (value: ApprovalWarning): ApprovalFact => ({ kind: 'warning', value, ...(dangers.has(value) && { risk: 'danger' }) })
