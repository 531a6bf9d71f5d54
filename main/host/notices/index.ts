/*
 * Answers `host.notify` through a BotNotices that closes its notices when the host stops. Once the
 * host is closing, a request throws instead.
 */
import { answerHost, defineHostService } from '../host.ts'
import { BotNotices } from './botNotices.ts'

const botNotices = defineHostService((host) => {
  const notices = new BotNotices({ ...host, notifications: host.shell.notifications })
  host.onStop(() => notices.dispose())
  return notices
})

export const methods = answerHost<'notices'>((host) => ({
  'host.notify': (notice) => {
    host.closing.throwIfAborted()
    return botNotices(host).notify(notice)
  },
}))
