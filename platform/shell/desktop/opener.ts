/*
 * Opens, reveals and trashes things through the platform's own programs, each run by runTool.
 * launch throws when the launcher fails, and attempt turns that into text for the methods that
 * report failure as a string. revealPath first asks opensAsFolder whether the path can be opened
 * itself or has to be shown in its parent.
 */
import { stat } from 'node:fs/promises'
import { dirname, extname } from 'node:path'
import { pathToFileURL } from 'node:url'

import type { ShellOpener } from '../api.ts'
import { isInstalled, runTool } from './runTool.ts'

const launchers: Partial<Record<NodeJS.Platform, string>> = { darwin: 'open', win32: 'explorer' }

/** Hands addresses and files to the desktop. None of them can be taken for an option or for a part of a command. */
export function createOpener(): ShellOpener {
  const launcher = launchers[process.platform] ?? 'xdg-open'
  const launch = async (...args: string[]): Promise<void> => {
    const { code } = await runTool(launcher, args)
    // The one of Windows always ends with 1.
    if (code !== 0 && process.platform !== 'win32') throw new Error(`${launcher} ended with ${code}`)
  }
  // Never rejects: an empty string means success, anything else is the error's text.
  const attempt = (...args: string[]): Promise<string> => launch(...args).then(() => '', (error: unknown) => String(error))
  return {
    openUrl: (url) => launch(new URL(url).href),
    openPath: (path) => attempt(path),
    async revealPath(path) {
      if (await opensAsFolder(path)) return attempt(path)
      // Platforms without an entry have no way here to select a file, so its parent folder is
      // opened.
      const selected = { darwin: ['-R', path], win32: [`/select,${path}`] }[String(process.platform)]
      return attempt(...(selected ?? [dirname(path)]))
    },
    async trash(path) {
      const { code } = await trash(path)
      if (code !== 0) throw new Error('The system has no trash for this file')
    },
    async applicationFor(scheme) {
      // An error means that the question can't be asked; undefined below means that it was asked
      // and no application is set.
      if (process.platform !== 'linux' || !isInstalled('xdg-mime')) throw new Error('unknown')
      const { output } = await runTool('xdg-mime', ['query', 'default', `x-scheme-handler/${scheme}`])
      return output.trim() || undefined
    },
  }
}

/** On macOS, applications and other bundles are folders too, which would start instead. */
async function opensAsFolder(path: string): Promise<boolean> {
  // A path that can't be examined counts as no folder, so revealPath falls back to its parent.
  const status = await stat(path).catch(() => undefined)
  // On macOS any extension rules a folder out: "Notes.app" is selected in its parent, and so is a
  // plain folder called "v1.2".
  return status?.isDirectory() === true && !(process.platform === 'darwin' && extname(path))
}

function trash(path: string) {
  if (process.platform === 'darwin') {
    return runTool('osascript', ['-l', 'JavaScript', '-e', `function run([path]) { Application('Finder').delete(Path(path)) }`, path])
  }
  if (process.platform === 'win32') {
    const script = `Add-Type -AssemblyName Microsoft.VisualBasic
if (Test-Path -LiteralPath $env:SHELL_PATH -PathType Container) { [Microsoft.VisualBasic.FileIO.FileSystem]::DeleteDirectory($env:SHELL_PATH, 'OnlyErrorDialogs', 'SendToRecycleBin') }
else { [Microsoft.VisualBasic.FileIO.FileSystem]::DeleteFile($env:SHELL_PATH, 'OnlyErrorDialogs', 'SendToRecycleBin') }`
    // The path goes in a variable, so quotes or dollar signs in it are not parsed as PowerShell.
    return runTool('powershell', ['-NoProfile', '-Command', script], { ...process.env, SHELL_PATH: path })
  }
  // Without gio the failing code makes the caller throw, so nothing is deleted for good instead.
  return isInstalled('gio') ? runTool('gio', ['trash', pathToFileURL(path).href]) : Promise.resolve({ code: 1, output: '' })
}
