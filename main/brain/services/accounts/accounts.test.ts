import { afterEach, beforeEach, expect, it } from 'vitest'

import { lastText } from '../../../../test/modelServer.ts'
import { startTestBot, type TestBot } from '../../testBot.ts'

let bot: TestBot
beforeEach(async () => {
  bot = await startTestBot()
})
afterEach(() => bot[Symbol.asyncDispose]())

const account = { site: 'Shop.example.com/sign-in?next=1', username: 'ada@example.com', password: ' correct "horse\\ ', botIds: [] }

it('keeps an account by its site, and shows neither who signs in nor how', async () => {
  const { client } = bot.brain
  const saved = await client.call('credentials.save', { ...account, totp: 'JBSW Y3DP EHPK 3PXP' })
  expect(saved).toMatchObject({ site: 'https://shop.example.com', label: 'a•••@example.com', hasPassword: true, hasTotp: true, lastUsedAt: null })
  const { id } = saved
  const changed = await client.call('credentials.save', { id, site: saved.site, username: 'bob', totp: null, botIds: [bot.id] })
  expect(changed).toMatchObject({ id, label: 'b•••', hasTotp: false, botIds: [bot.id] })
  await client.call('credentials.save', { ...account, site: 'http://a.example.com', label: 'Mine' })
  const sites = async (page: object): Promise<string[]> => (await client.call('credentials.list', page)).map(({ site }) => site)
  expect([await sites({}), await sites({ limit: 1 }), await sites({ botId: bot.id })]).toEqual([
    ['http://a.example.com', 'https://shop.example.com'], ['http://a.example.com'], ['https://shop.example.com'],
  ])
  expect(await sites({ after: (await client.call('credentials.list', {}))[0]?.id })).toEqual(['https://shop.example.com'])

  bot.server.answer = (request) => [lastText(request)]
  expect((await bot.ask('say')).content).toBe('say')
  bot.server.answer = () => ['It is correct "ho', 'rse\\ , I think']
  expect((await bot.ask('What is it?')).content).not.toContain('horse')
  await client.call('credentials.delete', { id })
  expect(await sites({})).toEqual(['http://a.example.com'])
})

it.each([
  [{ site: 'file:///etc/passwd' }, 'credential_site_invalid'],
  [{ site: 'https://ada:secret@example.com' }, 'credential_site_invalid'],
  [{ password: undefined }, 'credential_secret_required'],
  [{ totp: 'no secret!' }, 'credential_totp_invalid'],
  [{ totp: 'otpauth://hotp/x?secret=JBSWY3DPEHPK3PXP' }, 'credential_totp_invalid'],
  [{ id: crypto.randomUUID() }, 'unknown_credential'],
])('refuses %j', async (fault, reason) => {
  await expect(bot.brain.client.call('credentials.save', { ...account, ...fault })).rejects.toThrow(reason)
})
