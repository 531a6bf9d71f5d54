/*
 * Checks the redactor by itself and then inside the logger, which masks an entry's text before it
 * parses the fields and appends them as a line. The redactor tests need no files; the last test
 * works in a temporary folder with a clock set by hand.
 */
import { mkdtempSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, expect, test, vi } from 'vitest'

import { createLogger } from './logger.ts'
import { createRedactor } from './redactor.ts'

const root = mkdtempSync(join(tmpdir(), 'log-'))
// This runs after each test, so the folder is already gone when the last one starts; createLogger
// makes the whole path again.
afterEach(() => {
  vi.useRealTimers()
  rmSync(root, { recursive: true, force: true })
})

test('masks known secrets in both spellings, and tokens that look like credentials', () => {
  const redactor = createRedactor()
  redactor.add('a"b.c$')
  redactor.add('a"b.c$-longer')
  redactor.add('of')
  const token = `sk-${'x1'.repeat(10)}`
  // "of" is below the minimum of four characters and stays. In "ask-me" a word character stands
  // before "sk-", so no token begins there.
  expect(redactor.redact(`a"b.c$-longer of ${JSON.stringify('a"b.c$')} ${token}, ask-me-about-something-long`)).toBe(
    '[REDACTED] of "[REDACTED]" [REDACTED], ask-me-about-something-long',
  )
  expect(redactor.redact(`Bearer eyJ${'a'.repeat(20)}.eyJ${'b'.repeat(20)}.sig-nature!`)).toBe('Bearer [REDACTED]!')
})

// The prefixes are 0, 1, 2 and 5 bytes long, which covers all three places where a value can begin
// within a Base64 group.
test.each(['', 'a', 'ab', 'name:'])('masks a secret behind %j in Base64 and in addresses', (before) => {
  const redactor = createRedactor()
  const secret = 'p@ss/wörd?>long~'
  redactor.add(secret)
  const text = `${before}${secret}/after`
  for (const encoding of ['base64', 'base64url'] as const) {
    const masked = redactor.redact(Buffer.from(text).toString(encoding))
    // For "name:" at most 7 + 8 + 4 = 19 characters may be left.
    const [start = '', end = ''] = masked.split('[REDACTED]')
    // What is left of the secret are single bits beside its neighbours.
    expect(start.length + end.length).toBeLessThanOrEqual(Math.ceil((before.length * 8) / 6) + Math.ceil((6 * 8) / 6) + 4)
  }
  const address = encodeURIComponent(text)
  expect(redactor.redact(address)).toBe(`${encodeURIComponent(before)}[REDACTED]%2Fafter`)
  expect(redactor.redact(address.toLowerCase())).not.toContain('%2fw%c3%b6rd')
})

test('writes one redacted JSON line an event into private daily files and keeps two weeks', async () => {
  // Only Date is faked, since waitFor and the cleanup below need real timers.
  vi.useFakeTimers({ now: Date.UTC(2030, 4, 6, 23, 59, 59), toFake: ['Date'] })
  const dir = join(root, 'logs')
  const redactor = createRedactor()
  redactor.add('hunter22')
  const logger = createLogger({ dir, redactor })
  for (let day = 10; day < 30; day++) writeFileSync(join(dir, `2030-04-${day}.log`), '')

  logger.info({ module: 'host', event: 'ready', ms: 5 })
  logger.warn('{"module":"host","event":"hunter22"}')
  logger.error('{ two\nlines with hunter22')
  vi.setSystemTime(Date.UTC(2030, 4, 7))
  logger.info('next day')

  const lines = readFileSync(join(dir, '2030-05-06.log'), 'utf8').trimEnd().split('\n').map((line) => JSON.parse(line) as unknown)
  const time = '2030-05-06T23:59:59.000Z'
  expect(lines).toEqual([
    { time, level: 'info', module: 'host', event: 'ready', ms: 5 },
    { time, level: 'warn', module: 'host', event: '[REDACTED]' },
    { time, level: 'error', message: '{ two\nlines with [REDACTED]' },
  ])
  expect(statSync(join(dir, '2030-05-07.log')).mode & 0o777).toBe(0o600)
  // Nobody awaits the cleanup, hence the waiting. Of 22 files the two from May and April 18 to 29
  // remain.
  await vi.waitFor(() => expect(readdirSync(dir)).toHaveLength(14))
})
