/*
 * Ties the knowledge methods to the functions that do the work and hands them the desktop's
 * abilities as callbacks. Platform, home and environment are read once, when the service is
 * created, while the abort signal comes with each request that needs one.
 */
import { homedir } from 'node:os'

import { answerHost } from '../host.ts'
import { detectKnowledge } from './detect.ts'
import { trashOnLinux } from './linuxTrash.ts'
import { openKnowledgeNote } from './openNote.ts'
import { trashKnowledgeNote } from './trashNote.ts'

const CONFIRM_MS = 10_000

export const methods = answerHost<'knowledge'>(({ originalEnv: env, shell, gui }, { brain }) => {
  const computer = { platform: process.platform, home: homedir(), env }
  return {
    'host.knowledge.detect': () => detectKnowledge(computer),
    'host.knowledge.openNote': (request, { signal }) =>
      openKnowledgeNote(request, {
        ...computer,
        signal,
        // Asks the brain back while its own request is still open. The limit of 10 seconds lies
        // within the 15 that openKnowledgeNote allows itself.
        confirm: () => brain.call('host.knowledge.confirmOpen', { requestId: request.requestId }, { timeoutMs: CONFIRM_MS }),
        openUrl: (url) => shell.opener.openUrl(url),
        reveal: (path) => gui('gui.revealPath', { path }),
        hasObsidian: async () => await shell.opener.applicationFor('obsidian') !== undefined,
      }),
    'host.knowledge.trashNote': (request, { signal }) =>
      trashKnowledgeNote(request, {
        signal,
        trash: (path) => shell.opener.trash(path),
        fallback:
          computer.platform === 'linux'
            ? (path) => trashOnLinux(path, { home: computer.home, dataHome: env['XDG_DATA_HOME'], signal })
            : undefined,
      }),
  }
})
