/*
 * Checks how secrets are stored, handed to commands and kept out of what is read afterwards. One
 * Bot and its brain serve the whole file, so secrets and remembered approvals pass from one test
 * to the next, and the command tests depend on their order. Those tests run real shell commands
 * where the sandbox is available, with a listener that answers each approval card. They then look
 * for the value in output, requests, events, logs and files.
 */
import { readdir, readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'

import type { Approval } from '#contract/approvals/approval.ts'
import type { ApprovalAnswer } from '#contract/approvals/methods.ts'
import { RpcErrorCodes } from '#contract/rpc/errors.ts'
import { availability } from '#platform/sandbox/sandbox.ts'

import { startTestBot, type TestBot } from '../../testBot.ts'
import { callTool } from '../../testCommands.ts'

/**
 * Awaited at the top level because `describe.runIf` needs the answer while tests are being
 * collected, before any hook runs.
 */
const { available } = await availability()

/**
 * Has characters that URL encoding changes, so its encoded spelling differs from the plain one,
 * and is long enough to be cut into pieces.
 */
const VALUE = 'p4ss/w+rd?of=the-shop&much-longer-than-others'

let bot: TestBot
beforeAll(async () => {
  bot = await startTestBot()
})
afterAll(() => bot[Symbol.asyncDispose]())

const set = (name: string, more: object = {}) => bot.brain.client.call('secrets.set', { name, ...more })

it('are changed only by who has seen the last change, and listed without their values', async () => {
  const { client } = bot.brain
  const changes: string[] = []
  const stop = client.on('secrets.changed', ({ action, name, meta }) => changes.push(`${action} ${name} ${meta?.hasValue}`))
  const { secret } = await set('B_KEY', { value: 'first-value', description: 'Of the shop' })
  expect(secret).toMatchObject({ name: 'B_KEY', description: 'Of the shop', assignment: { kind: 'all' }, hasValue: true, lastUsedAt: null })
  await set('A_KEY')
  // Without a revision, `set` only creates, so a taken name is refused. With one, it only changes,
  // so a name that doesn't exist counts as stale. `LD_PRELOAD`, which the dynamic loader reads, is
  // no valid name at all.
  await expect(set('B_KEY', { value: 'other' })).rejects.toMatchObject({ code: RpcErrorCodes.secretExists })
  await expect(set('C_KEY', { value: 'other', expectedRevision: 1 })).rejects.toMatchObject({ code: RpcErrorCodes.secretStale })
  await expect(set('LD_PRELOAD', { value: 'other' })).rejects.toMatchObject({ code: RpcErrorCodes.invalidParams })
  // Both writes name the same revision. Whichever comes first makes it stale for the other, and
  // sorting the outcomes leaves open which one that is.
  const both = await Promise.allSettled(['one-value', 'two-values'].map((value) => set('B_KEY', { value, expectedRevision: secret.revision })))
  expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])

  const first = await client.call('secrets.list', { limit: 1 })
  // Pages go by name, and the cursor is the last name given. The second page has no cursor, as
  // nothing follows.
  expect(first).toMatchObject({ items: [{ name: 'A_KEY', hasValue: false }], nextCursor: 'A_KEY' })
  const second = await client.call('secrets.list', { cursor: first.nextCursor })
  expect(second).toEqual({ items: [expect.objectContaining({ name: 'B_KEY', description: 'Of the shop', hasValue: true })] })
  const revision = second.items[0]?.revision ?? 0
  // The revision from the first `set` is out of date since the race above, so deleting takes the
  // one just listed.
  await expect(client.call('secrets.delete', { name: 'B_KEY', expectedRevision: secret.revision })).rejects.toMatchObject({ code: RpcErrorCodes.secretStale })
  await client.call('secrets.delete', { name: 'B_KEY', expectedRevision: revision })
  stop()
  // Refused calls send no event: the two racing writes add a single line. A removal has no `meta`,
  // hence the `undefined`.
  expect(changes).toEqual(['set B_KEY true', 'set A_KEY false', 'set B_KEY true', 'removed B_KEY undefined'])
})

describe.runIf(available)('a command', () => {
  let cards: Approval[]
  let answer: Partial<ApprovalAnswer>
  beforeAll(async () => {
    const { client } = bot.brain
    // Commands need no approval of their own, so a card appears only because of a secret.
    await client.call('permissions.set', { levels: { run_command: 'always' } })
    await set('SHOP_KEY', { value: VALUE, description: 'Of the shop' })
    // Assigned to a random id, so this Bot may not have it.
    await set('OTHER_KEY', { value: 'not-for-this-bot', assignment: { kind: 'bots', bots: [crypto.randomUUID()] } })
    client.on('approval.requested', (card) => {
      cards.push(card)
      // `answer` is spread last and read when the card arrives, so a test can override the
      // decision between two runs.
      void client.call('approvals.resolve', { id: card.id, decision: 'allow', remember: false, ...answer })
    })
  })
  beforeEach(() => {
    cards = []
    answer = {}
  })
  const run = (command: string, secrets?: string[]): Promise<string> => callTool(bot, 'run_command', { command, ...(secrets && { secrets }) })

  it('gets a secret only by its name, from a person who agrees, and for a Bot that may have it', async () => {
    // Looks for the mark as well as the names: a masked value would mean that the command had
    // received it.
    expect(await run('echo "[$SHOP_KEY$OTHER_KEY]"; env')).not.toMatch(/KEY=|密钥/)
    expect(await run('echo $OTHER_KEY', ['OTHER_KEY'])).toContain('no secret named OTHER_KEY')
    answer = { decision: 'deny' }
    // Printing the length shows whether the command has the value without putting the value itself
    // into the output.
    expect(await run('echo ${#SHOP_KEY}', ['SHOP_KEY'])).toContain('did not allow this')
    cards = []
    answer = { rememberSecrets: ['SHOP_KEY'] }
    expect(await run('echo ${#SHOP_KEY}', ['SHOP_KEY'])).toMatch(new RegExp(`^${VALUE.length}\n`))
    expect(cards).toMatchObject([{ category: 'run_command', secretUses: [{ name: 'SHOP_KEY' }], canRememberSecrets: true }])
    cards = []
    // The approval was remembered in the run before, so no card comes up.
    await run('echo ${#SHOP_KEY}', ['SHOP_KEY'])
    expect(cards).toEqual([])
    // The first message of the latest request names the secrets this Bot may use, with their
    // descriptions, and doesn't mention the other one.
    const told = JSON.stringify(bot.server.requests.at(-1)?.messages[0])
    expect(told).toContain('- SHOP_KEY: Of the shop')
    expect(told).not.toContain('OTHER_KEY')
  })
  it('can use it, and nobody reads it from there on', async () => {
    const events: unknown[] = []
    const stop = bot.brain.client.on('chat.tool', (event) => events.push(event))
    // Gives the value URL-encoded and in base64 behind `ada:`. Those four bytes shift the groups
    // of three, so the base64 text differs from that of the value alone.
    const page = createServer((_, response) => response.setHeader('content-type', 'text/plain').end(`key=${encodeURIComponent(VALUE)} and ${Buffer.from(`ada:${VALUE}`).toString('base64')}`)).listen(0, '127.0.0.1')
    try {
      // Each command tries another way out: the environment, output and error streams, pieces,
      // base64, hex and folded lines, and files. The third prints characters 0 to 8, then
      // character 9, then the rest, with pauses between, so no single piece holds the whole value.
      for (const command of [
        'env; export -p; set | grep SHOP; cat /proc/self/environ | tr "\\0" "\\n"',
        'echo "$SHOP_KEY"; echo "key: $SHOP_KEY" >&2; nonsense "$SHOP_KEY"; cat "/$SHOP_KEY"',
        'printf %s "${SHOP_KEY:0:9}"; sleep 0.2; printf %s "${SHOP_KEY:9:1}"; sleep 0.2; echo "${SHOP_KEY:10}"',
        'printf %s "$SHOP_KEY" | base64 -w0; echo; echo "ada:$SHOP_KEY $SHOP_KEY" | base64',
        'printf %s "$SHOP_KEY" | od -An -tx1; printf %s "$SHOP_KEY" | fold -w 7',
        'printf %s "$SHOP_KEY" | tee .env; cp .env copy; printf %s "$SHOP_KEY" | base64 > encoded',
      ]) expect(await run(command, ['SHOP_KEY'])).toContain('[密钥 SHOP_KEY]')
      // The file itself has the true value, since the command must be able to use it. The mark
      // appears when tools read or search such files.
      expect(await readFile(join(bot.dataDir, 'bots', bot.id, 'home', '.env'), 'utf8')).toBe(VALUE)
      for (const path of ['copy', 'encoded']) expect(await callTool(bot, 'read_file', { path })).toContain('[密钥 SHOP_KEY]')
      expect(await callTool(bot, 'search_text', { query: 'the-shop' })).toContain('[密钥 SHOP_KEY]')
      expect(await callTool(bot, 'web_fetch', { url: `http://127.0.0.1:${(page.address() as AddressInfo).port}/` })).toMatch(/key=\[密钥 SHOP_KEY\] and \S*\[密钥 SHOP_KEY\]/)
    } finally {
      stop()
      page.close()
    }
    // The first 40 base64 characters stand for 30 whole bytes, so a match doesn't depend on what
    // comes after the value.
    const spellings = [VALUE, encodeURIComponent(VALUE), Buffer.from(VALUE).toString('base64').slice(0, 40), Buffer.from(VALUE).toString('hex')]
    const leaksIn = (text: string): string[] => spellings.filter((spelling) => text.includes(spelling))
    expect(leaksIn(JSON.stringify([bot.server.requests, events, bot.brain.log]))).toEqual([])
    // Goes through the whole data folder. Reading as latin1 turns each byte into one character, so
    // the spellings are found in binary files too, and the path in the comparison tells which file
    // has a leak.
    const files = await readdir(bot.dataDir, { recursive: true, withFileTypes: true })
    for (const file of files) {
      const path = join(file.parentPath, file.name)
      // The Bot's files and their earlier versions are what the commands made them.
      if (file.isFile() && !/\/(?:home|versions)\//.test(path)) expect([path, ...leaksIn(await readFile(path, 'latin1'))]).toEqual([path])
    }
  })

  // Builds on the approval that the first command test had remembered for `SHOP_KEY`. Once the
  // secret is deleted, a new one of the same name must ask again, which the single card shows.
  it('gets no other secret for what was allowed for one that is gone', async () => {
    const { items } = await bot.brain.client.call('secrets.list')
    await bot.brain.client.call('secrets.delete', { name: 'SHOP_KEY', expectedRevision: items.find(({ name }) => name === 'SHOP_KEY')?.revision ?? 0 })
    await set('SHOP_KEY', { value: 'another-value' })
    await run('echo $SHOP_KEY', ['SHOP_KEY'])
    expect(cards).toHaveLength(1)
  })
})
