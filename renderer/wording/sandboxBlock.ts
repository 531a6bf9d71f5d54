/*
 * Explains a sandbox block, going from special cases to a general sentence. Blocked domains and
 * services return early with their own texts; the rest combines kind, target, program and, where
 * the dictionary has one, a reason. Target and program carry their own leading blank, so leaving
 * them out leaves no gap.
 */
import type { ChatNotice } from '#contract/notices/notice.ts'
import { hasText } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { knownSystemServiceLabel, systemServiceLabel } from './systemServices.ts'

type SandboxBlock = NonNullable<Extract<ChatNotice, { kind: 'agent_warning' }>['sandbox']>

/** What stands for a target that nobody knows. */
const PLACEHOLDERS: ReadonlySet<string> = new Set(['sandbox rule', 'sandbox', 'socket'])
/**
 * Turns rule names that are paths into the endings of dictionary keys: .git/hooks leads to
 * tool.sandboxRule.git_hooks.
 */
const ALIASES: ReadonlyMap<string, string> = new Map([['.git/hooks', 'git_hooks'], ['.git/config', 'git_config']])

/** What the sandbox stopped, in a sentence. */
export function sandboxBlockText(block: SandboxBlock, t: Translator): string {
  const { kind, rule, target, program: name } = block
  const program = name ? ` (${name})` : ''
  // Goes before the test of kind, so a domain that is not allowed gets this text even for a
  // service.
  if (rule === 'domain_not_allowed') return t('tool.networkSettingsBlocked', { target })
  if (kind === 'local_service' || kind === 'system_service') {
    const service = serviceName(block, t)
    return t(rule === 'loopback_bind' ? 'tool.sandboxLocalListeningBlocked' : 'tool.sandboxLocalBlocked', { program, service })
  }
  const facts = { kind: t(`tool.sandboxKind.${kind}`), target: sandboxTargetText(block, t), program }
  const reason = sandboxRuleText(rule, t, { websiteNotAllowed: block.website !== undefined })
  return reason ? t('tool.sandboxBlocked', { ...facts, rule: reason }) : t('tool.sandboxBlockedNoRule', facts)
}

/** Why the sandbox has a rule, where there is more to say than that it has. */
export function sandboxRuleText(rule: string, t: Translator, { websiteNotAllowed = false } = {}): string | undefined {
  if (rule === 'proxy_denied') return t(websiteNotAllowed ? 'tool.sandboxRule.proxy_not_allowed' : 'tool.sandboxRule.proxy_denied')
  // The key is built at run time, so hasText must confirm it before t is called; an unlisted rule
  // gives undefined.
  const key = `tool.sandboxRule.${ALIASES.get(rule) ?? rule}`
  return hasText(key) ? t(key) : undefined
}

/** With a blank before it, so that a sentence reads well without it. */
export function sandboxTargetText({ kind, target }: Pick<SandboxBlock, 'kind' | 'target'>, t: Translator): string {
  if (!target || PLACEHOLDERS.has(target)) return ''
  const shown = kind === 'system_service' ? knownSystemServiceLabel(target, t) : target
  return shown ? ` ${shown}` : ''
}

function serviceName({ kind, target }: SandboxBlock, t: Translator): string {
  if (kind === 'system_service') return systemServiceLabel(target, t)
  // Matches docker.sock only as the whole last part of a path: /var/run/docker.sock fits,
  // mydocker.sock does not.
  return t(/(?:^|\/)docker\.sock$/.test(target) ? 'tool.sandboxLocalServiceDocker' : 'tool.sandboxLocalService')
}
