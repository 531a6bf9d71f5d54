/*
 * Runs connections end to end: a test Bot with its own brain, a scripted model, and a small MCP
 * server started as a real process. The helpers import that server, change or remove it, and let
 * the model call one of its tools while cards are answered at once. The server's manner, its first
 * argument, picks how it behaves, and the looked-up word picks what a single call does. Waits for
 * events are set up before the request that causes them, since the event may come before the
 * answer does.
 */
import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

import { afterEach, beforeEach, describe, expect, test } from 'vitest'

import type { Approval } from '#contract/approvals/approval.ts'
import type { Message } from '#contract/chat/message.ts'
import type { Connector } from '#contract/connectors/connector.ts'
import { availability } from '#platform/sandbox/sandbox.ts'

import { lastText } from '../../../../test/modelServer.ts'
import { startTestBot, type TestBot } from '../../testBot.ts'

/**
 * The server's script, which the configuration runs with the same Node executable as the tests.
 */
const fixture = fileURLToPath(new URL('fixtures/server.ts', import.meta.url))

let bot: TestBot
beforeEach(async () => {
  bot = await startTestBot()
})
afterEach(() => bot[Symbol.asyncDispose]())

/** Imports the fixture as somebody would who pastes its configuration, and waits until it has started. */
async function connect(manner = 'usual', more: object = {}): Promise<Connector> {
  const { client } = bot.brain
  // Since the extra settings are spread last, a test can replace even the command, as the one with
  // 'no-such-program' does.
  const text = JSON.stringify({ mcpServers: { words: { command: process.execPath, args: [fixture, manner], ...more } } })
  const { previewId, digest } = await client.call('plugins.previewImport', { source: { kind: 'json', text } })
  // Takes the end of any operation, failed ones too, as some tests want a server that doesn't
  // start.
  const ended = bot.brain.next('connectors.operationChanged', ({ state }) => state === 'done' || state === 'error')
  const { connectors } = await client.call('plugins.import', { previewId, expectedDigest: digest, enable: true })
  await ended
  // Read again, because the connection that the import returned may date from before the start
  // ended.
  return (await client.call('connectors.get', { id: connectors[0]?.id ?? '' })).connector
}

const remove = async (connector: Connector): Promise<void> => {
  const { client } = bot.brain
  // Takes the first installation for the revision, which is right only while a test has imported
  // just one.
  const { items: [installation] } = await client.call('plugins.list', {})
  const ended = bot.brain.next('connectors.operationChanged', ({ kind, state }) => kind === 'uninstall' && (state === 'done' || state === 'error'))
  await client.call('plugins.uninstall', { installationId: connector.pluginInstallationId, expectedRevision: installation?.revision ?? 0 })
  expect(await ended).toMatchObject({ state: 'done', failureCode: null })
}

const change = async ({ id }: Pick<Connector, 'id'>, update: object): Promise<Connector> => {
  // Each change has to name the current revision, so it is read just before; tests can then make
  // several changes in a row.
  const { connector: { revision } } = await bot.brain.client.call('connectors.get', { id })
  return bot.brain.client.call('connectors.update', { id, expectedRevision: revision, ...update })
}

/** The model calls a tool and repeats what came of it; cards are allowed. */
async function call(tool: string, input: unknown, answer: (card: Approval) => object = () => ({})): Promise<{ reply: Message; cards: readonly Approval[] }> {
  const { client } = bot.brain
  // The model's script has three steps: 'Go' makes it discover the connection tools, the answer to
  // that makes it call the wanted tool, and any other text is repeated as the reply. So the reply
  // shows exactly what the model was given.
  bot.server.answer = (request) => {
    const last = lastText(request)
    if (last === 'Go') return [{ tool: 'tool_discover', input: { groups: ['connections'] } }]
    return last.startsWith('You can now call') ? [{ tool, input }] : [last]
  }
  const cards: Approval[] = []
  const stop = client.on('approval.requested', async (card) => {
    cards.push(card)
    // A card with a draft is for a call that writes, and is sent, with the target remembered where
    // the card permits it. Other cards are allowed once, with whatever the test adds.
    if (card.draft) await client.call('drafts.resolve', { approvalId: card.id, action: 'send', ...(card.draft.canRememberTarget && { rememberTarget: true }) }).catch(() => {})
    else await client.call('approvals.resolve', { id: card.id, decision: 'allow', remember: false, ...answer(card) })
  })
  const reply = await bot.ask('Go')
  // Without this the listener of one call would also answer and collect the cards of the next.
  stop()
  return { reply, cards }
}

const look = (word: string, answer?: (card: Approval) => object) => call('connector_call', { connection: 'words', tool: 'look', arguments: { word } }, answer)

// Skipped where the system has no working sandbox, since these servers run inside it.
describe.runIf((await availability()).available)('a server on this computer', () => {
  test('is imported with its key, offers its tools, and works for a Bot once the person agreed', async () => {
    const { client } = bot.brain
    const connector = await connect('usual', { env: { TOKEN: 'open-sesame-42' } })
    expect(connector).toMatchObject({ name: 'words', kind: 'mcp_stdio', status: 'ready', enabled: true, statusDetailCode: null })
    const { items } = await client.call('connectors.tools', { id: connector.id })
    // The server's own hint that a tool only reads is kept as a suggestion; until the person
    // decides, the tool counts as one that writes.
    expect(items).toMatchObject([{ tool: 'look', readOnly: false, suggestedReadOnly: true, enabled: true }, { tool: 'write', readOnly: false }])
    expect((await call('connector_discover', {})).reply.content).toContain('- look: Looks something up')
    expect(await client.call('connections.commands', { botId: bot.id })).toEqual({ items: [{ id: connector.id, kind: 'mcp', name: 'words', token: 'words' }], nextCursor: null })

    // What may change something is shown before, each time.
    const written = await call('connector_call', { connection: 'Words', tool: 'write', arguments: { to: 'ann' } })
    // The identity is 'user' because the connection was imported with a key. The capital in
    // 'Words' shows that names match in any case.
    expect(written).toMatchObject({ reply: { content: 'written {"to":"ann"}' }, cards: [{ draft: { identity: 'user', tool: 'write', connectorName: 'words' } }] })

    // Once it is marked as reading, the tool asks for the Bot's consent instead of showing a
    // draft.
    await change(connector, { tools: [{ tool: 'look', enabled: true, readOnly: true }] })
    const first = await look('door', () => ({ connectorConsent: 'bot' }))
    expect(first.cards).toMatchObject([{ category: 'connector', connectorConsent: { connectorId: connector.id } }])
    // The key reaches the server, and what it says of it no model.
    expect(first.reply.content).toMatch(/^door \[/)
    expect(first.reply.content).not.toContain('sesame')
    // The consent given for the Bot on the first look still holds, so no second card comes.
    expect((await look('gate')).cards).toEqual([])

    // The newest come first: two looks fill the page of two, and the cursor leads on to the
    // earlier write.
    const { items: used, nextCursor } = await client.call('connectors.recentUse', { id: connector.id, limit: 2 })
    expect(used).toMatchObject([{ botId: bot.id, botName: expect.any(String), tool: 'look', kind: 'read', outcome: 'done' }, { tool: 'look' }])
    const { items: earlier } = await client.call('connectors.recentUse', { id: connector.id, before: nextCursor ?? undefined })
    expect(earlier).toMatchObject([{ tool: 'write', kind: 'write', outcome: 'done' }])

    await remove(connector)
    expect(await client.call('connectors.list', {})).toEqual({ items: [], nextCursor: null })
    expect((await look('door')).reply.content).toContain('can\'t be used now')
  })

  test('does harm to nobody else, however it behaves', async () => {
    const connector = await connect()
    // Open to all and only reading, so the calls below need no consent.
    await change(connector, { access: { mode: 'all', bots: [], groups: [] }, tools: [{ tool: 'look', enabled: true, readOnly: true }] })
    const said = async (word: string): Promise<string> => (await look(word)).reply.content
    expect(await said('fail')).toContain('Error: No such word')
    expect(await said('far')).toContain('kept from reaching shop.example.com')
    // The request had gone out when the server died, so nobody can say whether the tool did its
    // work; 'endless' below ends the same way.
    expect(await said('die')).toContain('it may have run')
    expect(await said('wrong id')).toContain('wrong id no token')
    expect(await said('endless')).toContain('it may have run')
    expect(await said('huge')).toContain('MCP text output truncated: original 200,001 lines')
    // Without a key it speaks for nobody but the Bot, which may go on by itself once the person says so.
    const write = { connection: 'words', tool: 'write', arguments: {} }
    expect((await call('connector_call', write)).cards).toMatchObject([{ draft: { identity: 'bot', canRememberTarget: true } }])
    // The helper had the target remembered on the first write, so the second goes out without a
    // card.
    expect((await call('connector_call', write)).cards).toEqual([])
    // A number where the tool wants text is refused before the tool runs, and the model is told
    // so.
    expect((await call('connector_call', { connection: 'words', tool: 'look', arguments: { word: 5 } })).reply.content).toContain('look did not run: tool arguments')
  })

  test('is asked about anew when what a tool does has changed', async () => {
    const connector = await connect('changing')
    // The person marks the writing tool as reading, a decision that must not outlive the
    // definition it was made for.
    await change(connector, { tools: [{ tool: 'write', enabled: true, readOnly: true }], access: { mode: 'all', bots: [], groups: [] } })
    // Read after the change, as that raised the revision and a restart with the older one would be
    // refused.
    const { revision } = (await bot.brain.client.call('connectors.get', { id: connector.id })).connector
    const done = bot.brain.next('connectors.operationChanged', ({ state }) => state === 'done')
    await bot.brain.client.call('connectors.restart', { id: connector.id, expectedRevision: revision })
    await done
    // The restarted server describes the tool differently, so it counts as writing again.
    expect((await bot.brain.client.call('connectors.tools', { id: connector.id })).items[1]).toMatchObject({ description: 'Writes and sends a copy', readOnly: false })
  })

  test('that says that its tools have changed is asked for them again', async () => {
    const heard: number[] = []
    bot.brain.client.on('connectors.toolsChanged', ({ catalogVersion }) => heard.push(catalogVersion))
    const connector = await connect('growing')
    // The event comes only when a list differs from the stored one, so four of them show that the
    // server was asked again after its start.
    while (heard.length < 4) await bot.brain.next('connectors.toolsChanged')
    expect((await bot.brain.client.call('connectors.tools', { id: connector.id })).items.map(({ tool }) => tool)).toEqual(['look', 'write', 'new4'])
  })

  test('ends with the brain', async () => {
    // The mark is passed as the manner, and so stands in the process's command line, where the
    // process list can be searched for it.
    const mark = `until-${randomUUID()}`
    const isRunning = (): boolean => execFileSync('ps', ['-axo', 'args']).toString().includes(mark)
    await connect(mark)
    expect(isRunning()).toBe(true)
    await bot.brain.stop()
    expect(isRunning()).toBe(false)
  })

  test('can\'t work in the program\'s own data, whatever its configuration says', async () => {
    await connect('usual', { cwd: bot.dataDir })
    // Checked after the start has ended either way: the folder of the brain's data must hold no
    // file named 'started'.
    expect(existsSync(join(bot.dataDir, 'started'))).toBe(false)
  })

  test('can be stopped while it still starts', async () => {
    const { client } = bot.brain
    const starting = bot.brain.next('connectors.operationChanged', ({ phase }) => phase === 'starting')
    const cancelled = bot.brain.next('connectors.operationChanged', ({ kind, state }) => kind === 'enable' && state === 'cancelled')
    // Not awaited yet, because the silent server never finishes its start. The start ends as
    // cancelled, which the helper doesn't wait for; the end of the disconnect is what releases it.
    const connected = connect('silent')
    const { connectorId } = await starting
    const id = connectorId ?? ''
    const { connector } = await client.call('connectors.get', { id })
    const stopped = bot.brain.next('connectors.operationChanged', ({ kind, state }) => kind === 'disconnect' && state === 'done')
    await client.call('connectors.disconnect', { id, expectedRevision: connector.revision })
    await Promise.all([cancelled, stopped])
    expect(await connected).toMatchObject({ enabled: false, status: 'disabled', statusDetailCode: null })
    // Disconnecting raised the revision, so the one read before it is stale by now.
    await expect(client.call('connectors.restart', { id, expectedRevision: connector.revision })).rejects.toThrow('connector_stale')
  })

  // Each row gives the server's manner, extra settings, the state that the connection should show,
  // and the failure that the diagnostics should keep.
  test.each([
    ['broken', {}, { status: 'error', statusDetailCode: 'start_failed' }, { reason: 'login_required', exitCode: 1, stderrTail: 'Error: not logged in\n' }],
    ['silent', { startupTimeoutSec: 1 }, { status: 'error', statusDetailCode: 'timeout' }, { reason: 'timeout', timedOut: true }],
    ['usual', { command: 'no-such-program' }, { statusDetailCode: 'command_not_found' }, { reason: 'command_not_found', exitCode: 127 }],
  ])('tells why it did not start: %s %j', async (manner, more, state, lastFailure) => {
    const connector = await connect(manner, more)
    expect(connector).toMatchObject(state)
    expect(await bot.brain.client.call('connectors.diagnostics', { id: connector.id })).toMatchObject({ outsideSandbox: 'available', lastFailure })
  })
})
