/*
 * Chooses one line of text for an activity item by the first rule that fits: waiting, then a
 * running step, then replying, then the kind with its title. The words come from the translator,
 * while titles are put in as they are.
 */
import type { LiveActivityItem } from '#contract/runtime/liveActivity.ts'
import type { Language } from '#contract/text/language.ts'
import type { Translator } from '#contract/text/translator.ts'
import { activeToolLabel } from '#contract/tools/names.ts'

type Work = Pick<LiveActivityItem, 'kind' | 'botName' | 'title' | 'localizedTitle' | 'step' | 'replying'>

/** What a Bot does, in a line that stands behind its name. */
export function statusText({ kind, botName, step, replying, localizedTitle, title: plain }: Work, language: Language, t: Translator): string {
  // The plain title serves when there is no localized one for this language.
  const title = localizedTitle?.[language] ?? plain
  if (kind === 'waiting') {
    return title ? t('liveIsland.status.waitingNamed', { title: withoutName(title, botName) }) : t('liveIsland.status.waiting')
  }
  if (step !== undefined) {
    const [tool = '', ...target] = step.split(': ')
    // A step without a target joins to an empty string, which is passed on as undefined.
    return activeToolLabel(tool, target.join(': ') || undefined, t)
  }
  if (replying) return t('liveIsland.status.replying')
  if (kind === 'routine') return title ? t('liveIsland.status.routineNamed', { title }) : t('liveIsland.status.routine')
  return title ?? t(kind === 'group' ? 'liveIsland.status.group' : 'liveIsland.status.chat')
}

/** A request for approval begins with who asks, which the island says already. */
function withoutName(title: string, name: string): string {
  const separator = title.indexOf(' · ')
  // In `Group · Ann wants to write` the separator is at 5, so the name is looked for at 8 and the
  // result is `Group · wants to write`. If the name doesn't follow the separator, it is looked for
  // at the start.
  const start = separator >= 0 && title.startsWith(name, separator + 3) ? separator + 3 : 0
  const rest = title.slice(start + name.length)
  const isName = title.startsWith(name, start) && /^(?:\s|想|请求)/.test(rest)
  return isName ? title.slice(0, start) + rest.trimStart() : title
}
