/*
 * Shows a native open or save dialog by running a program of the platform and reading the chosen
 * paths from what it prints. chooseFiles hands the description to run, which picks osascript,
 * PowerShell, zenity or kdialog. The two scripts get the description as JSON, while the Linux
 * tools get options built by their own argument functions. All of them have to end alike, with
 * exit code 0 and one path per line, because chooseFiles reads them in one way.
 */
import { dirname } from 'node:path'

import type { FileFilter, OpenDialog, SaveDialog } from '../api.ts'
import { isInstalled, runTool, type ToolResult } from './runTool.ts'

export type FileDialog = ({ save: false } & OpenDialog) | ({ save: true } & SaveDialog)

/** Asks for files with what the desktop has for it; undefined when the person cancels or nothing is there. */
export async function chooseFiles(dialog: FileDialog): Promise<string[] | undefined> {
  const { code, output } = await run(dialog)
  // Both kinds of line end are split on, and the empty piece after the last one is dropped:
  // "/a\n/b\n" gives "/a" and "/b".
  const paths = output.split(/\r?\n/).filter(Boolean)
  // Success without a path counts as cancelled too, so callers never get an empty array.
  return code === 0 && paths.length > 0 ? paths : undefined
}

async function run(dialog: FileDialog): Promise<ToolResult> {
  if (process.platform === 'darwin') return runTool('osascript', ['-l', 'JavaScript', '-e', appleScript, JSON.stringify(dialog)])
  if (process.platform === 'win32') {
    // Windows Forms dialogs need a single-threaded apartment, hence -STA.
    const args = ['-NoProfile', '-STA', '-Command', powerShell]
    // The given environment replaces the inherited one, so the current variables are spread in
    // beside the one that the script reads.
    return runTool('powershell', args, { ...process.env, SHELL_DIALOG: JSON.stringify(dialog) })
  }
  if (isInstalled('zenity')) return runTool('zenity', zenityArguments(dialog))
  if (isInstalled('kdialog')) return runTool('kdialog', kdialogArguments(dialog))
  // The failing code makes chooseFiles answer undefined, just as after a cancel.
  return { code: 1, output: '' }
}

/**
 * The extensions png and jpg become "*.png *.jpg", the form that both Linux tools take.
 */
const patterns = ({ extensions }: FileFilter): string => extensions.map((extension) => `*.${extension}`).join(' ')

/**
 * Each option is one array element, so spaces and quotes in a title or path need no quoting. The
 * newline separator replaces zenity's own "|", which chooseFiles would not split on.
 */
export function zenityArguments(dialog: FileDialog): string[] {
  const { title, defaultPath, filters = [] } = dialog
  const folder = !dialog.save && dialog.kind === 'folder'
  return [
    '--file-selection',
    ...(title ? [`--title=${title}`] : []),
    // A folder is opened, not selected in its parent, when its name ends so.
    ...(defaultPath ? [`--filename=${defaultPath}${folder ? '/' : ''}`] : []),
    ...(dialog.save ? ['--save', '--confirm-overwrite'] : []),
    ...(folder ? ['--directory'] : []),
    ...(!dialog.save && dialog.multiple ? ['--multiple', '--separator=\n'] : []),
    ...(folder ? [] : filters.map((filter) => `--file-filter=${filter.name} | ${patterns(filter)}`)),
  ]
}

/**
 * kdialog takes the start path and the filter by position after the mode, so a path must be there
 * even when the caller gives none.
 */
export function kdialogArguments(dialog: FileDialog): string[] {
  const { title, defaultPath = process.env['HOME'] ?? '/', filters = [] } = dialog
  const titled = title ? ['--title', title] : []
  if (!dialog.save && dialog.kind === 'folder') return [...titled, '--getexistingdirectory', defaultPath]
  // One filter stands on each line, such as "Images (*.png *.jpg)".
  const filter = filters.map((one) => `${one.name} (${patterns(one)})`).join('\n')
  if (dialog.save) return [...titled, '--getsavefilename', defaultPath, filter]
  // With --separate-output each file gets a line of its own, as chooseFiles expects.
  return [...titled, ...(dialog.multiple ? ['--multiple', '--separate-output'] : []), '--getopenfilename', dirname(defaultPath), filter]
}

/** The dialog's description comes as an argument or a variable, never as a part of the script. */
const appleScript = `function run([json]) {
  const dialog = JSON.parse(json)
  const app = Application.currentApplication()
  app.includeStandardAdditions = true
  const options = dialog.title ? { withPrompt: dialog.title } : {}
  const types = (dialog.filters || []).flatMap((filter) => filter.extensions)
  if (dialog.save) {
    if (dialog.defaultPath) options.defaultName = dialog.defaultPath.split('/').pop()
    return String(app.chooseFileName(options))
  }
  if (dialog.defaultPath) options.defaultLocation = Path(dialog.defaultPath)
  if (dialog.multiple) options.multipleSelectionsAllowed = true
  if (dialog.kind === 'file' && types.length > 0) options.ofType = types
  const chosen = dialog.kind === 'folder' ? app.chooseFolder(options) : app.chooseFile(options)
  return [].concat(chosen).map(String).join('\\n')
}`

/**
 * The output encoding is set first because Node decodes the output as UTF-8, and other paths than
 * plain ASCII would arrive garbled. A cancelled dialog exits with 1.
 */
const powerShell = `[Console]::OutputEncoding = [Text.Encoding]::UTF8
Add-Type -AssemblyName System.Windows.Forms
$dialog = $env:SHELL_DIALOG | ConvertFrom-Json
if ($dialog.kind -eq 'folder') {
  $box = New-Object System.Windows.Forms.FolderBrowserDialog
  if ($dialog.title) { $box.Description = $dialog.title }
  if ($dialog.defaultPath) { $box.SelectedPath = $dialog.defaultPath }
  if ($box.ShowDialog() -ne 'OK') { exit 1 }
  $box.SelectedPath
  exit 0
}
if ($dialog.save) { $box = New-Object System.Windows.Forms.SaveFileDialog } else { $box = New-Object System.Windows.Forms.OpenFileDialog }
if ($dialog.title) { $box.Title = $dialog.title }
if ($dialog.defaultPath) { $box.FileName = $dialog.defaultPath }
if ($dialog.multiple) { $box.Multiselect = $true }
$box.Filter = ($dialog.filters | Where-Object { $_ } | ForEach-Object { $_.name + '|' + (($_.extensions | ForEach-Object { '*.' + $_ }) -join ';') }) -join '|'
if ($box.ShowDialog() -ne 'OK') { exit 1 }
$box.FileNames`
