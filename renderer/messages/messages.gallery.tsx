/*
 * Renders a made-up conversation through the real message components, with no live backend behind
 * it. Small builders fill in complete records from a few arguments, conversation() puts them
 * together in the order shown, and Messages wraps the result in the contexts that the components
 * read: RPC peer, scene and notices. Records refer to one another by id, so a tool call, its
 * approval and its notice have to agree on their strings. Message ids come from a counter shared
 * by the whole module, which is why the conversation is built inside a memo.
 */
import { useMemo, useState } from 'react'

import type { Approval } from '#contract/approvals/approval.ts'
import type { Attachment } from '#contract/attachments/attachment.ts'
import type { Message } from '#contract/chat/message.ts'
import type { ChatNotice } from '#contract/notices/notice.ts'
import type { ToolCallRecord, ToolStatus } from '#contract/tools/toolCall.ts'

import type { LiveToolStep } from '../activity/localActivity.ts'
import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { userBubbleStyle } from '../chat/userBubble.ts'
import { useWords } from '../gallery/useWords.ts'
import { StillAvatars } from '../kit/blinking.ts'
import { ChatMessage } from './ChatMessage.tsx'
import { exampleBrain } from './exampleBrain.ts'
import styles from './gallery.module.css'
import { NoticeLines } from './notices/NoticeLines.tsx'
import { NoticesContext } from './notices/stepNotices.ts'
import { MessageSceneContext } from './scene.ts'
import type { ShownMessage } from './shownMessage.ts'

/**
 * The one Bot that every fixture here belongs to: scene, live steps, approval, notices and
 * messages all take their botId or conversationId from it. Its avatar colour also sets the style
 * of the user bubbles on the page.
 */
const bot = {
  id: '00000000-0000-4000-8000-000000000001', name: 'Rosa', isMain: true, category: 'chat', systemPrompt: '',
  avatarShape: 'cat', avatarColor: 'teal', avatarEyes: 'dot', modelProvider: null, modelId: null, thinkingLevel: 'off',
  createdAt: '2026-03-04T08:00:00.000Z', updatedAt: '2026-03-04T08:00:00.000Z',
} as const
/**
 * The callbacks do nothing, so retry and the links to models, credentials and folders can be
 * pressed here without any effect.
 */
const scene = {
  botId: bot.id, bot, name: bot.name, conversationId: bot.id, mentionNames: ['Rosa'], toolPaths: { home: '/home/ana', current: '/home/ana/site' },
  retry: () => {}, openModels: () => {}, openCredentials: () => {}, openFolders: () => {},
}

/**
 * Minutes count from 08:00 UTC on 4 March, as months start at 0 in Date.UTC. Values past 59 roll
 * over into the next hour: at(90) gives 09:30.
 */
const at = (minute: number): string => new Date(Date.UTC(2026, 2, 4, 8, minute)).toISOString()
/**
 * Pads the number to the twelve digits of the last UUID group, so id(7) ends in 000000000007. The
 * callers use separate number ranges, such as 700 and up for notices and 800 and up for
 * attachments, to keep the ids from meeting.
 */
const id = (number: number): string => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`

/**
 * Builds a finished step that succeeded, unless facts say otherwise: they are spread last and so
 * replace any default. The toolCallId follows from the number, which is how a notice can point at
 * a step.
 */
function step(number: number, tool: string, summary: string, facts: Partial<ToolCallRecord> = {}): ToolCallRecord {
  return {
    id: id(number), toolCallId: `call-${number}`, tool, summary, status: 'done', exitCode: null, durationMs: 340,
    createdAt: at(1), finishedAt: at(1), ...facts,
  }
}

/**
 * Builds a step of the run in progress. The toolCallId joins tool and summary, so 'run_command'
 * with 'git push' becomes 'run_command-git push', the string that request() writes out by hand.
 * Changing one without the other would part the approval from its step.
 */
function live(messageId: string, tool: string, summary: string, status: ToolStatus, output = ''): LiveToolStep {
  return { botId: bot.id, runId: id(900), messageId, toolCallId: `${tool}-${summary}`, tool, summary, status, exitCode: null, durationMs: null, output }
}

/**
 * Builds the pending approval for the live 'git push' step. The messageId has to be that of the
 * message whose activity carries both; the caller passes asking.id for each.
 */
function request(messageId: string, say: (chinese: string, english: string) => string): Approval {
  return {
    id: id(950), botId: bot.id, runId: id(900), messageId, toolCallId: 'run_command-git push', category: 'run_command', risk: 'normal',
    title: say('运行命令', 'Run a command'), command: 'git push', facts: [{ kind: 'program', value: 'git' }, { kind: 'network', value: 'git.example.com' }],
    explanation: [{ axis: 'danger', code: 'command_network_confirmation', effect: 'ask' }], canRemember: true, status: 'pending', remembered: false,
    isolation: { available: true }, createdAt: at(1), expiresAt: '2026-12-31T08:00:00.000Z', resolvedAt: null,
  }
}

/**
 * Fields that all the notices share. Each entry spreads them first and then adds its own id, kind
 * and facts.
 */
const notice = { conversationId: bot.id, botId: bot.id, runId: id(900), createdAt: at(1) }
/**
 * The base of the two automatic checks below, which differ in id and status. With a round of 1,
 * both also show the chip for a round after a fix.
 */
const check = { ...notice, kind: 'auto_check' as const, round: 1, maxRounds: 2, durationMs: 4200, commands: ['npm run lint', 'npm test'] }
/**
 * The order matters: the first entry belongs to the step with toolCallId 'call-23' and is cut from
 * the loose lines by slice(1) in Messages, while the context gets the whole list. An entry put
 * before it would be left out of the lines in its place. In the failed check, failedIndex 1 picks
 * 'npm test' out of the two shared commands.
 */
const notices: readonly ChatNotice[] = [
  {
    ...notice, id: id(700), kind: 'agent_warning', text: '', sandbox: {
      toolCallId: 'call-23', kind: 'network', rule: 'network', target: 'fonts.example.org', program: 'npm',
      website: { domain: 'fonts.example.org' },
    },
  },
  { ...notice, id: id(701), kind: 'continuation_stopped', reasonCode: 'round_limit', used: 3 },
  { ...notice, id: id(702), kind: 'browser_handback', durationMs: 95_000, domains: ['example.org'], signedIn: ['example.org'] },
  { ...notice, id: id(705), kind: 'workplace_move_proposal', status: 'pending', location: `runner:${'0'.repeat(64)}`, runnerName: 'studio', path: '/srv/website', note: 'The database is there.' },
  {
    ...notice, id: id(706), kind: 'connection_needed', target: { kind: 'bot', id: bot.id },
    availability: { connection: 'calendar', name: { zh: '日历', en: 'Calendar' }, reason: 'not_connected' },
  },
  { ...check, id: id(703), status: 'passed' },
  {
    ...notice, id: id(707), kind: 'auto_check_proposal', status: 'pending', commands: ['npm run lint', 'npm test -- --run'], folderName: 'website',
    note: 'Both are in package.json and end by themselves.',
  },
  { ...notice, id: id(708), kind: 'auto_check_proposal', status: 'accepted', commands: ['npm test'], folderName: '' },
  { ...check, id: id(704), status: 'failed', exitCode: 1, failedIndex: 1, followUp: true, tail: 'AssertionError: expected 3 to be 4\n  at sum.test.ts:12' },
]

/**
 * The number sets both id and name, so picture(2) has id 802 and is called page-2.jpg. Pictures
 * within one message need different numbers.
 */
const picture = (number: number): Attachment => ({
  id: id(800 + number), kind: 'image', name: `page-${number}.jpg`, mimeType: 'image/jpeg', size: 80_000, width: 640, height: 420,
})
/**
 * All files get id 820 by default. That is enough for a message with a single file; the one with
 * two files passes ids 830 and 831 to tell them apart.
 */
const file = (name: string, facts: Partial<Attachment> = {}): Attachment => ({ id: id(820), kind: 'file', name, mimeType: 'text/plain', size: 18_400, ...facts })

/**
 * Counts on through every call of message() and is not reset, so a second run of conversation()
 * gives other ids and times than the first.
 */
let count = 100
/**
 * The count gives both id and time: the first call has id 101 and the time 08:01. User messages
 * have no runId, all others share run 900. Facts come last, so a given id replaces the counted
 * one, though the count has moved on all the same.
 */
function message(role: Message['role'], content: string, facts: Partial<Message> = {}): Message {
  count += 1
  return {
    id: id(count), conversationId: bot.id, role, content, status: 'done', runId: role === 'user' ? null : id(900), errorCode: null, usage: null,
    createdAt: at(count - 100), updatedAt: at(count - 100), ...facts,
  }
}

/** Every kind of message that a conversation can hold. */
export function Messages() {
  const say = useWords()
  // Held in state so that every render passes on the same peer; effects that depend on the peer
  // would otherwise start again each time.
  const [peer] = useState(exampleBrain)
  // Built again only when say changes. Without the memo each render would count up new message
  // ids, and as these are the React keys, all messages would be mounted anew and lose their open
  // or closed parts.
  const shown = useMemo(() => conversation(say), [say])
  return (
    <main className={styles['page']} style={userBubbleStyle(bot.avatarColor)}>
      <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
        <NavigationProvider>
          <StillAvatars value>
            <MessageSceneContext value={scene}>
              <NoticesContext value={notices}>
                {shown.map((item) => <ChatMessage key={item.message.id} {...item} />)}
                <NoticeLines notices={notices.slice(1)} />
              </NoticesContext>
            </MessageSceneContext>
          </StillAvatars>
        </NavigationProvider>
      </RpcContext>
    </main>
  )
}

/**
 * Builds the messages in the order in which they appear. Those that need their own id elsewhere,
 * or a long list of tools, are made first, so ids follow the order of the calls and not that of
 * the list: long is 101 and the first user message 105.
 */
function conversation(say: (chinese: string, english: string) => string): ShownMessage[] {
  const files = ['package.json', 'src/index.ts', 'src/server.ts', 'src/routes.ts', 'src/routes/login.ts', 'src/session.ts', 'README.md', 'test/login.test.ts', 'src/config.ts', 'src/store.ts']
  // Ten reads in a row, numbered 1 to 10, come before single steps with different outcomes: done,
  // failed with exit code 1, refused by the person, and failed with a way into the settings. Step
  // 23 is the one that the first notice refers to.
  const tools = [
    ...files.map((file, index) => step(index + 1, 'read_file', `/home/ana/site/${file}`)),
    step(20, 'search_text', 'sessionTimeout'),
    step(21, 'run_command', 'npm test -- --run test/login.test.ts', { exitCode: 1, status: 'error', durationMs: 8400 }),
    step(22, 'edit_file', '/home/ana/site/src/session.ts'),
    step(23, 'run_command', 'npm test', { exitCode: 0, durationMs: 12_300 }),
    step(24, 'run_command', 'git push origin main', { status: 'blocked', denialReason: 'approval_user_denied' }),
    step(25, 'image_generation', 'A login page as a drawing', { status: 'error', settingsAction: { kind: 'open_settings', page: 'models' } }),
  ]
  const long = message('assistant', say('我先看看登录的代码。', 'Let me look at how signing in works first.'), { tools })
  // Kept in a constant because its live steps below need running.id. It has one recorded step of
  // its own next to the two that still run.
  const running = message('assistant', say('测试通过了。现在我更新说明。', 'The tests pass. Now I bring the documentation up to date.'), {
    status: 'streaming', tools: [step(30, 'read_file', '/home/ana/site/README.md')],
  })
  // Streaming with no text, tools or activity: the state before anything has arrived.
  const thinking = message('assistant', '', { status: 'streaming' })
  const asking = message('assistant', say('我可以发布了。', 'I am ready to publish.'), { status: 'streaming' })
  // Marks the later message of a turn that long begins; long itself is neither continued nor last.
  // Both entries have to stay next to each other in the list.
  const turn = { isContinued: true, isLast: true }
  // The reply after long takes id 99, below the counter's first value of 101, so the two cannot
  // clash. The entries after it vary one thing at a time: attachments, a routine notice without
  // text, right-to-left writing, live steps, an approval, an aborted reply and a provider failure
  // that can be retried.
  return [
    { message: message('user', say('@Rosa 登录几分钟后就失效了，能修好吗？', '@Rosa People are signed out after a few minutes. Can you fix that?')) },
    { message: long, turn: { isContinued: false, isLast: false } },
    {
      message: message('assistant', say(
        '会话在服务器重启时丢失，因为它只保存在内存里。我把它移到了数据库，并且补了一个测试。\n\n```ts\nexport const sessionTimeout = 30 * 24 * 60 * 60 * 1000\n```',
        'Sessions were lost with every restart of the server, because they were only kept in memory. I moved them to the database and added a test.\n\n```ts\nexport const sessionTimeout = 30 * 24 * 60 * 60 * 1000\n```',
      ), { id: id(99) }), turn,
    },
    { message: message('user', say('这是登录页现在的样子。', 'This is what signing in looks like now.'), { attachments: [picture(1), file('sign-in-log-of-last-week-with-a-very-long-name.csv')] }) },
    {
      message: message('assistant', say('我画了三个版本。', 'I drew three versions.'), {
        attachments: [picture(2), picture(3), picture(4), file('sign-in.pdf', { truncated: true, sentPercent: 62.4 })],
      }),
    },
    {
      message: message('assistant', say('这是流程图和录音。', 'Here are the diagram and the recording.'), {
        attachments: [file('sign-in.svg', { id: id(830), mimeType: 'image/svg+xml' }), file('interview.wav', { id: id(831), mimeType: 'audio/wav' })],
      }),
    },
    { message: message('user', '', { usage: { routineNotice: { kind: 'created', name: say('每周报告', 'Weekly report'), at: at(90) } } }) },
    { message: message('user', 'هل يمكنك كتابة ملخص قصير بالعربية؟') },
    { message: message('assistant', 'نعم. كانت الجلسات تُفقد عند إعادة تشغيل الخادم، والآن تُحفظ في قاعدة البيانات.') },
    { message: message('user', say('再更新一下说明。', 'Please update the docs as well.')) },
    {
      message: running,
      activity: { approvals: [], tools: [live(running.id, 'edit_file', '/home/ana/site/README.md', 'running'), live(running.id, 'run_command', 'npm run build -- --mode production --out-dir dist/site --report --very-long-option that-goes-on-and-on', 'running', 'building…')] },
    },
    { message: asking, activity: { tools: [live(asking.id, 'run_command', 'git push', 'pending')], approvals: [request(asking.id, say)] } },
    { message: thinking },
    { message: message('assistant', say('这是一半的回复', 'This is half of an ans'), { status: 'aborted' }) },
    { message: message('assistant', '', { status: 'error', errorCode: 'auth_failed', usage: { providerFailure: { status: 401, detail: 'Incorrect API key provided' } } }), retry: { text: 'again', attachmentIds: [] } },
  ]
}
