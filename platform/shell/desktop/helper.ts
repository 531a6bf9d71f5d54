import { type ChildProcess, spawn } from 'node:child_process'
import { Socket } from 'node:net'

/**
 * Starts a program that works until it is ended and goes down with this process, however that ends: the shell around it
 * waits for its input to close, which the system does for the dead. It keeps nobody alive.
 */
export function startHelper(command: string, args: readonly string[], onLine?: (line: string) => void): ChildProcess {
  const script = '"$@" & helper=$!; read -r end; kill $helper'
  const helper = spawn('sh', ['-c', script, 'sh', command, ...args], { stdio: ['pipe', onLine ? 'pipe' : 'ignore', 'ignore'] })
  helper.on('error', () => {})
  helper.unref()
  for (const stream of [helper.stdin, helper.stdout]) {
    stream?.on('error', () => {})
    if (stream instanceof Socket) stream.unref()
  }
  let rest = ''
  helper.stdout?.setEncoding('utf8').on('data', (text: string) => {
    const lines = `${rest}${text}`.split('\n')
    rest = lines.pop() ?? ''
    for (const line of lines) onLine?.(line)
  })
  return helper
}
