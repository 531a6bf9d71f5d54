import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

export interface ToolResult {
  code: number
  output: string
}

/** Runs a program of the desktop to its end. One that can't be started counts as failed. */
export function runTool(command: string, args: readonly string[], env: NodeJS.ProcessEnv = process.env): Promise<ToolResult> {
  return new Promise((resolve) => {
    execFile(command, args, { env, windowsHide: true, maxBuffer: 2 ** 24 }, (error, output) => {
      resolve({ code: error ? (typeof error.code === 'number' ? error.code : 1) : 0, output })
    })
  })
}

export const isInstalled = (command: string): boolean =>
  (process.env['PATH'] ?? '').split(delimiter).some((folder) => folder !== '' && existsSync(join(folder, command)))
