import { homedir } from 'node:os'

import { answerHost } from '../host.ts'
import { detectKnowledge } from './detect.ts'
import { openKnowledgeNote } from './openNote.ts'

const CONFIRM_MS = 10_000

export const methods = answerHost<'knowledge'>(({ originalEnv: env, shell, gui }, { brain }) => {
  const computer = { platform: process.platform, home: homedir(), env }
  return {
    'host.knowledge.detect': () => detectKnowledge(computer),
    'host.knowledge.openNote': (request, { signal }) =>
      openKnowledgeNote(request, {
        ...computer,
        signal,
        confirm: () => brain.call('host.knowledge.confirmOpen', { requestId: request.requestId }, { timeoutMs: CONFIRM_MS }),
        openUrl: (url) => shell.opener.openUrl(url),
        reveal: (path) => gui('gui.revealPath', { path }),
        hasObsidian: async () => await shell.opener.applicationFor('obsidian') !== undefined,
      }),
  }
})
