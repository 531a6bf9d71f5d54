/*
 * Scripts replies that are cut off, and checks that the pieces join into one message and that the
 * continuations are counted.
 */
import { expect, test } from 'vitest'

import { cutOff, type Piece } from '../../../../test/modelServer.ts'
import { startTestBot } from '../../testBot.ts'

test('a reply that is too long to be written at once goes on, but not for ever', async () => {
  await using bot = await startTestBot()
  const replies: Piece[][] = [['Once ', cutOff], ['upon ', cutOff], ['a time']]
  bot.server.answer = () => replies.shift() ?? ['…', cutOff]
  expect(await bot.ask('Tell me all')).toMatchObject({ content: 'Once upon a time', usage: { stopReason: 'stop', outputContinuations: 2 } })
  // The first piece and ten continuations make eleven; the last one was cut off too, hence the
  // stop reason `length`.
  expect(await bot.ask('More')).toMatchObject({ content: '…'.repeat(11), usage: { stopReason: 'length', outputContinuations: 10 } })
})
