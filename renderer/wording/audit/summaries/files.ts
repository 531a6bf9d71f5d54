/*
 * Words the entries about files, web pages, images, browsers and the installation of Git. Small
 * factories turn a dictionary key or tool name into a wording that picks its variables from the
 * detail when it is called. Entries that amount to a tool call are handed to auditOperation under
 * that tool's name, so they read like the call itself. Text from the detail mostly passes through
 * safeAuditText or orDash first, which keeps it to one short line.
 */
import type { AuditDetail } from '#contract/audit/detail.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { auditImageModel, auditImageProvider } from '../images.ts'
import { auditOperation } from '../operation.ts'
import { auditProvider } from '../providers.ts'
import { safeAuditText } from '../safeText.ts'
import { orDash, type Wording, type Wordings } from './wording.ts'

/**
 * The fixed tool name is spread last and so replaces one in the detail. The entry for file.written
 * does the reverse: write_file is only a default there, and the detail's own toolName wins.
 */
const operation = (toolName: string): Wording => (detail, t) => auditOperation({ ...detail, toolName }, t)
const folder = (key: TextKey): Wording => ({ target, path }, t) => t(key, { name: safeAuditText(target), folder: safeAuditText(path) })
/**
 * Called with a key at once for image.started, but inside the wording for image.finished, where
 * the reason code has to choose the key first.
 */
const image = (key: TextKey) => (detail: AuditDetail, t: Translator): string =>
  t(key, { provider: auditImageProvider(detail, t), model: auditImageModel(detail, t) })
const page = (key: TextKey): Wording => ({ domain }, t) => t(key, { domain: orDash(domain) })

/**
 * Brand names are not translated. The key unknown doubles as the default when the detail names no
 * browser, which gives the word browser.
 */
const browsers = { chrome: 'Chrome', edge: 'Edge', brave: 'Brave', chromium: 'Chromium', firefox: 'Firefox', unknown: 'browser' } as const
/**
 * Rounds to whole minutes but never below one: 90,000 ms gives 2, while 20,000 ms rounds to 0 and
 * is raised to 1, as is a missing duration.
 */
const minutesOf = ({ durationMs = 0 }: AuditDetail): number => Math.max(1, Math.round(durationMs / 60_000))

/** Which files, pages, images and windows were worked on. */
export const fileWords: Wordings = {
  'file.read': operation('read_file'),
  'file.written': (detail, t) => auditOperation({ toolName: 'write_file', ...detail }, t),
  'file.sent': operation('send_file'),
  'file.revealed': operation('reveal_in_folder'),
  'web.fetched': (detail, t) => auditOperation({ ...detail, toolName: 'web_fetch', target: detail.domain }, t),
  'topic.folder.added': 'audit.topicFolderAdded',
  'topic.folder.removed': 'audit.topicFolderRemoved',
  'topic.folder.moved': folder('audit.topicFolderMoved'),
  'topic.folder.move_declined': folder('audit.topicFolderMoveDeclined'),
  'outputs.migrated': ({ movedCount: moved = 0, skippedCount: skipped = 0 }, t) => t('audit.outputsMigrated', { moved, skipped }),
  'group.folder.added': 'group.auditFolderAdded',
  'group.folder.removed': 'group.auditFolderRemoved',
  'image.loaded': ({ target }, t) => t('externalImage.audit', { domain: orDash(target) }),
  'image.started': image('media.audit.started'),
  'image.finished': (detail, t) =>
    image(detail.reasonCode === 'image_replacement_approval_declined' ? 'media.audit.replacementDeclined' : 'media.audit.finished')(detail, t),
  'search.sent': (detail, t) => t('audit.describe.search', { provider: auditProvider(detail, t) }),
  'browser.takeover': (detail, t) => t('botBrowser.audit.takeover', { minutes: minutesOf(detail), domain: orDash(detail.domain) }),
  'browser.data_cleared': 'botBrowser.audit.cleared',
  'browser.tab_closed': page('botBrowser.audit.tabClosed'),
  'browser.user_opened': page('botBrowser.audit.userOpened'),
  'browser.user_browser': ({ browser = 'unknown', domain }, t) => t('botBrowser.audit.userBrowser', { browser: browsers[browser], domain: orDash(domain) }),
  'browser.local_opened': ({ target = 'localhost' }, t) => t('botBrowser.audit.localOpened', { target: safeAuditText(target) }),
  'computer.handoff': ({ handoff = 'shown' }, t) => t(`audit.computerHandoff.${handoff}`),
  'git.install': ({ reasonCode = '', command }, t) => {
    if (reasonCode === 'started') return t('audit.git.started', { command: safeAuditText(command) || '-' })
    if (reasonCode === 'installed') return t('audit.git.installed')
    // Only the failures are left at this point, and a code without a row, or no code, gets the
    // sentence that names no reason.
    const reason = gitReasons[reasonCode]
    return reason ? t('audit.git.failed', { reason: t(reason) }) : t('audit.git.failedGeneric')
  },
  'import.changed': 'audit.conversationImport',
  'feedback.opened': 'appMenu.feedbackOpened',
}

/**
 * Stands below the table that uses it, which works because the wording reads it only when called,
 * after the module has loaded.
 */
const gitReasons: Readonly<Partial<Record<string, TextKey>>> = {
  denied: 'changes.git.reason.denied',
  no_elevation: 'changes.git.reason.no_elevation',
  failed: 'changes.git.reason.failed',
  timeout: 'changes.git.reason.timeout',
  cancelled: 'changes.git.reason.cancelled',
}
