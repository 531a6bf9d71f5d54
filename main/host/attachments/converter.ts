/*
 * Converts an attachment by opening a hidden window, handing its page the job and waiting for one
 * answer. The answer, a closed window, a lost page, a failed load, the timeout and the closing
 * signal all settle the same promise, and whichever comes first counts. Failures reach the caller
 * as an RpcError, and the window is destroyed on success and failure alike.
 */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { CONVERSION_CHANNEL_ARG } from '#contract/desktop/channels.ts'
import { ConversionAnswerSchema, type ConversionJob, type ConversionResults, conversionResults } from '#contract/host/conversion.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { sleep } from '#platform/base/wait.ts'
import type { Shell, ShellWindow } from '#platform/shell/api.ts'

const TIMEOUT_MS = 20_000

export interface ConverterOptions {
  readonly shell: Pick<Shell, 'createHiddenWindow'>
  /** The folder of the processes' code; bridges and pages lie beside it. */
  readonly outputDir: string
  /** Ends a conversion under way. */
  readonly closing: AbortSignal
}

/** Has a hidden page draw what others sent: whatever is wrong with a file, it is wrong in Chromium's sandbox, and gone with the window. */
export async function convert<Kind extends ConversionJob['kind']>(
  job: Extract<ConversionJob, { kind: Kind }>,
  { shell, outputDir, closing }: ConverterOptions,
): Promise<ConversionResults[Kind]> {
  // New for each call, so that the answers of two windows can't be mixed up; the bridge learns it
  // through argv.
  const channel = `veskbot:attachment-${randomUUID()}`
  let window: ShellWindow | undefined
  // Aborted at the end to take down the timer and the listener on closing, a signal that can
  // outlive this call.
  const done = new AbortController()
  try {
    window = shell.createHiddenWindow({
      title: '',
      width: 1,
      height: 1,
      backgroundColor: '#ffffff',
      pages: join(outputDir, '..', 'renderer'),
      bridge: {
        page: '',
        privileged: readFileSync(join(outputDir, '..', 'bridges', 'attachments-privileged.js'), 'utf8'),
        argv: [`${CONVERSION_CHANNEL_ARG}${channel}`],
      },
    })
    const { promise, resolve, reject } = Promise.withResolvers<unknown>()
    const fail = (): void => reject(failed())
    // Registered before load, or the page could ask before anybody answers. Only the main frame
    // gets the job.
    window.handle(channel, (_value, { mainFrame }) => (mainFrame ? job : null))
    window.on(`${channel}:result`, (answer, { mainFrame }) => {
      if (mainFrame) resolve(answer)
    })
    window.onClosed(fail)
    window.onPageGone(fail)
    window.load('pdf/index.html').catch(fail)
    closing.addEventListener('abort', fail, { signal: done.signal })
    // The empty handler swallows the rejection of sleep when done is aborted.
    sleep(TIMEOUT_MS, done.signal).then(fail, () => {})
    // The answer is parsed twice: here for its outer form, and below by the schema for this kind
    // of job.
    const answer = ConversionAnswerSchema.parse(await promise)
    if (!answer.ok) throw answer.reason === 'password' ? new RpcError(RpcErrorCodes.attachmentConversion, 'attachment_password') : failed()
    return conversionResults[job.kind].parse(answer.result) as ConversionResults[Kind]
  } catch (error) {
    // Errors from schemas, files or the shell become the general failure, while a password error
    // keeps its own message, so the caller can tell it apart.
    throw error instanceof RpcError ? error : failed()
  } finally {
    done.abort()
    // window is still undefined when creating it or reading the bridge threw.
    if (window && !window.destroyed) window.destroy()
  }
}

const failed = (): RpcError => new RpcError(RpcErrorCodes.attachmentConversion, 'attachment_conversion')
