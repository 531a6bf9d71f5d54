/*
 * Shows the composer side by side in several states, and the notices for attachments that were
 * refused. One record describes the states: its draft fields are written to a draft store under
 * the state's key, the others become props of the composer. The same key names the exhibit and
 * selects the draft, which is how each composer finds its text and files.
 */
import { useState } from 'react'

import type { AttachmentInput } from '#contract/attachments/attachment.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { type Draft, ComposerDrafts, DraftsContext } from '../common/composerDrafts.ts'
import { Exhibit, Exhibition } from '../gallery/Exhibit.tsx'
import { useWords } from '../gallery/useWords.ts'
import { AttachmentIssues } from './attachments/AttachmentIssues.tsx'
import type { ModeControl } from './mode/ModeSwitch.tsx'
import { Composer, type ComposerProps } from './Composer.tsx'

/**
 * A conversation that stays empty: subscribing registers nothing, and the function it returns does
 * nothing.
 */
const conversation = { getSnapshot: () => ({ messages: [] }), subscribe: () => () => {} }
/**
 * The image is written inline, so the exhibit loads nothing.
 */
const picture = 'iVBORw0KGgoAAAANSUhEUgAAABAAAAAMCAIAAADkharWAAAAM0lEQVR42mMQaPlHEmIY5Br+r1AjyGVA5iOrwMVlQObDVeDhMiDzIUL4uQzIfGLQINQAAC9fQzqPO728AAAAAElFTkSuQmCC'
/**
 * The name serves as the id, so two files of one state need different names.
 */
const file = (input: AttachmentInput) => ({ id: input.name, input })

export function Composers() {
  const say = useWords()
  const long = say('把这个表格整理成一页的报告，突出变化最大的三个地方，并说明原因。', 'Turn this table into a report of one page. Point out the three largest changes, and say what caused them. ')
  // The mode control that states without their own are given; changing it has no effect.
  const act: ModeControl = { mode: 'execute', ready: true, change: () => {} }
  // An entry names only what differs from an idle, ready composer with an empty draft. A new state
  // needs just another entry here.
  const states: Record<string, Partial<Draft> & Pick<Partial<ComposerProps>, 'running' | 'ready' | 'mode' | 'nextReply'>> = {
    empty: {},
    next: { mode: { ...act, mode: 'plan' }, nextReply: { id: 'next', key: 'nextReply.nextSteps' } },
    files: {
      text: long.repeat(3),
      files: [
        file({ kind: 'image', name: 'chart.png', mimeType: 'image/png', data: picture }),
        file({ kind: 'file', name: say('二〇二六年第一季度各地区销售情况汇总表（最终版）.csv', 'Sales by region in the first quarter of 2026 (final version).csv'), mimeType: 'text/csv', data: 'YQ==' }),
        file({ kind: 'file', name: 'notes.md', mimeType: 'text/markdown', data: 'YQ==' }),
      ],
    },
    running: { running: true },
    adding: { running: true, text: say('用蓝色', 'Make it blue') },
    offline: { text: say('你好', 'Hello'), ready: false },
  }
  // The initializer runs once, so what is typed into an exhibit isn't overwritten when the gallery
  // renders again. The props are taken out first, which leaves only draft fields to write.
  const [drafts] = useState(() => {
    const made = new ComposerDrafts()
    for (const [key, { running: _running, ready: _ready, mode: _mode, nextReply: _nextReply, ...draft }] of Object.entries(states)) made.write(key, draft)
    return made
  })
  // Without a mode of its own, a state passes its ready value on to the mode control, so the
  // offline one has both set to false.
  return (
    <NavigationProvider>
      <DraftsContext value={drafts}>
        <Exhibition>
          {Object.entries(states).map(([key, { running = false, ready = true, mode = { ...act, ready }, nextReply }]) => (
            <Exhibit key={key} name={key}>
              <div style={{ display: 'grid', gap: 8, width: '100%' }}>
                <Composer name="Rosa" draftKey={key} conversation={conversation} acceptsImages running={running} ready={ready} mode={mode} nextReply={nextReply} onSend={() => {}} onStop={() => {}} onOrganize={() => {}} />
              </div>
            </Exhibit>
          ))}
          <Exhibit name="AttachmentIssues">
            <AttachmentIssues
              issues={[{ id: '1', name: 'holiday.png', key: 'attachments.imageUnsupported' }, { id: '2', name: 'backup.zip', key: 'attachments.unsupported' }]}
              dismissIssue={() => {}}
            />
          </Exhibit>
        </Exhibition>
      </DraftsContext>
    </NavigationProvider>
  )
}
