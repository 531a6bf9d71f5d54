/*
 * Follows one Bot's notice through BotNotices: shown, replaced, clicked, and withheld while the
 * interface is in front. The fake notifications record each text and let the test fire the click.
 */
import { expect, test, vi } from 'vitest'

import { Emitter } from '#platform/base/event.ts'

import { createRedactor } from '../../log/redactor.ts'
import { BotNotices } from './botNotices.ts'

test('a Bot has one notification, whose click leads to it', () => {
  const raised: { title: string; body: string; click: Emitter<void>; close: () => void }[] = []
  let foreground = false
  const focusBot = vi.fn()
  const notices = new BotNotices({
    logger: { info() {}, warn() {}, error() {} },
    redactor: createRedactor(),
    foreground: () => foreground,
    focusBot,
    notifications: {
      supported: true,
      show(text) {
        const click = new Emitter<void>()
        const close = vi.fn()
        raised.push({ ...text, click, close })
        return { onClick: click.event, onClose: new Emitter<void>().event, onFailed: new Emitter<string>().event, close }
      },
    },
  })
  const botId = crypto.randomUUID()
  const notice = { title: 'Done\tnow', body: '😀'.repeat(90), botId, conversationId: crypto.randomUUID(), routineRunId: crypto.randomUUID() }
  expect(notices.notify(notice)).toEqual({ shown: true })
  expect(notices.notify(notice)).toEqual({ shown: true })
  // The tab has become a space. `routineRunId` limits the body to 80 of its 90 emoji, each counted
  // once though it takes two UTF-16 units.
  expect(raised[0]).toMatchObject({ title: 'Done now', body: '😀'.repeat(80) })
  // Showing the second notice has closed the first.
  expect(raised[0]!.close).toHaveBeenCalledOnce()
  raised[1]!.click.fire()
  // The notice names no tab, so its conversation leads to `topics`.
  expect(focusBot).toHaveBeenCalledExactlyOnceWith({ botId, tab: 'topics', conversationId: notice.conversationId })
  foreground = true
  expect(notices.notify(notice)).toEqual({ shown: false, reason: 'foreground' })
  notices.dispose()
  // The withheld notice never reached `show`.
  expect(raised).toHaveLength(2)
})
