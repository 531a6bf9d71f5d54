/*
 * Exhibits of the startup screens for the gallery, filled with invented data in the language and
 * theme of the gallery's settings. `useSnapshot` builds one sample, which `LastView` shows as it
 * is and `LastViewOfNewChat` cuts down. The placeholder and the step dots need no snapshot and are
 * shown on their own.
 */
import '../../main.css'

import { pickStartupLabels, StartupLabelsSchema } from '#contract/desktop/startupLabels.ts'
import type { StartupSnapshot } from '#contract/desktop/startupSnapshot.ts'
import { tables } from '#contract/text/dictionary.ts'

import { useSettings } from '../../base/settings.ts'
import { Exhibit, Exhibition } from '../../gallery/Exhibit.tsx'
import { useWords } from '../../gallery/useWords.ts'
import { CachedStartupScreen } from './CachedStartupScreen.tsx'
import { StartupPlaceholder } from './StartupPlaceholder.tsx'
import { StepDots } from './StepDots.tsx'

/**
 * Holds both languages and is parsed once at load, so a change of language needs only another
 * translator.
 */
const labels = StartupLabelsSchema.parse({ zh: pickStartupLabels(tables.zh), en: pickStartupLabels(tables.en) })

/**
 * A hook, as it reads settings and words, so it may be called only while a component renders.
 */
function useSnapshot(): StartupSnapshot {
  const { language, theme } = useSettings()
  const say = useWords()
  // Minutes after nine in UTC: `at(41)` is 09:41. The fixed day keeps the sample the same at each
  // render, and month 2 is March because `Date.UTC` counts months from zero.
  const at = (minutes: number): string => new Date(Date.UTC(2026, 2, 5, 9, minutes)).toISOString()
  const look = (shape: string, color: string, eyes = 'marks') => ({ shape, color, eyes })
  // Shared by the first entry's key and the conversation, so that the open chat belongs to a row
  // of the list.
  const botId = '00000000-0000-4000-8000-000000000001'
  // The entries cover cases that are easily missed: pinned, unread, failed, an overlong name, and
  // a group of five with only four looks. The collapsed section has no entries.
  return {
    version: 1,
    language,
    theme,
    inboxCount: 0,
    sections: [
      { id: 'work', name: say('工作', 'Work'), collapsed: false },
      { id: 'home', name: say('家里', 'Home'), collapsed: true },
    ],
    entries: [
      {
        key: `dm:${botId}`, name: 'Vesk', unread: false, main: true, pinned: true, time: at(41),
        preview: say('列好了，出发前一晚再看一遍就行。', 'Here is the list. Look at it once more the evening before.'),
        avatar: look('blob', 'violet'),
      },
      {
        key: 'dm:2', name: say('翻译', 'Translator'), unread: true, time: at(12),
        preview: say('三封信都译好了', 'All three letters are translated'), avatar: look('circle', 'teal'),
      },
      {
        key: 'group:3', name: say('周五发布', 'Friday release with everybody who has to be there'), unread: false, time: at(3),
        preview: say('测试全部通过', 'All tests pass'), memberCount: 5, sectionId: 'work',
        members: [look('blob', 'blue'), look('circle', 'pink'), look('blob', 'green'), look('circle', 'amber')],
      },
      {
        key: 'dm:4', name: say('账目', 'Books'), unread: false, time: at(0), failed: true, sectionId: 'work',
        preview: say('没有得到回复：这个账户的余额不足', 'No reply: the account has no credit left'), avatar: { ...look('blob', 'gray'), image: true },
      },
    ],
    conversation: {
      botId,
      name: 'Vesk',
      avatar: look('blob', 'violet'),
      complete: true,
      messages: [
        { id: 'a', role: 'user', at: at(2), text: say('周末去山里两天，要带什么？', 'Two days in the mountains this weekend. What should I pack?') },
        {
          id: 'b', role: 'assistant', at: at(2),
          text: say(
            '山里早晚很凉，白天晒。\n\n带一件厚外套、雨衣、帽子和两升水就够了。要我列一张清单吗？',
            'Mornings and evenings are cold up there, and the days are bright.\n\nA warm jacket, something against rain, a hat and two litres of water will do. Shall I write a list?',
          ),
        },
        { id: 'c', role: 'user', at: at(40), text: say('好的', 'Yes, please') },
        { id: 'd', role: 'assistant', at: at(41), text: say('列好了，出发前一晚再看一遍就行。', 'Here is the list. Look at it once more the evening before.') },
      ],
    },
  }
}

/**
 * Leaves `connected` at its default of false, so the status tells of connecting.
 */
export const LastView = () => <CachedStartupScreen snapshot={useSnapshot()} labels={labels} />

/**
 * A chat without messages beside a single row and no sections, with `connected` set so that the
 * other status text can be seen too.
 */
export function LastViewOfNewChat() {
  // Taken out because the snapshot's conversation is optional: it is put back, emptied of
  // messages, only if there was one.
  const { conversation, ...snapshot } = useSnapshot()
  return (
    <CachedStartupScreen
      snapshot={{ ...snapshot, entries: snapshot.entries.slice(0, 1), sections: [], ...(conversation && { conversation: { ...conversation, messages: [] } }) }}
      labels={labels}
      connected
    />
  )
}

/**
 * Passes labels, so the status and dots appear. Without them only the logo and name would be left.
 */
export const FirstStart = () => <StartupPlaceholder language={useSettings().language} labels={labels} />

/**
 * One phase for each case of `stepKey`: `migrations` is in the recovery set, `network` matches by
 * name, `start.tools` by its prefix, and `inbox` falls through to the services. Null marks no dot,
 * and `done` marks all of them even though its phase is null.
 */
export function StartupSteps() {
  const { t } = useSettings()
  return (
    <Exhibition>
      {[null, 'migrations', 'network', 'start.tools', 'inbox'].map((phase) => (
        <Exhibit key={phase} name={phase ?? 'Nothing known'}>
          <StepDots phase={phase} t={t} />
        </Exhibit>
      ))}
      <Exhibit name="Done">
        <StepDots phase={null} done t={t} />
      </Exhibit>
    </Exhibition>
  )
}
