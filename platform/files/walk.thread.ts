/*
 * Searches a folder tree with synchronous calls, by file name or by line, and serves both searches
 * to another thread through `walking`. Each walk goes through eachFile, which turns the glob into
 * a regular expression and hands fitting names, relative to the root, to a callback. That callback
 * collects hits and returns false once `max` of them are in, which ends the walk. A search can
 * also be given one open file, and then no folder is walked.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'

import { literal } from '../base/literal.ts'
import { serveThread } from '../base/thread.ts'
import { decodeText } from './textFormat.ts'

export interface TextHit {
  readonly file: string
  readonly line: number
  readonly text: string
}

export interface TextQuery {
  readonly query: string
  /** Only files whose names fit. */
  readonly include?: string | undefined
  readonly caseSensitive?: boolean | undefined
}

interface Walk {
  readonly folder: string
  readonly glob?: string | undefined
  readonly max: number
}

interface Walked<Hit> {
  readonly hits: readonly Hit[]
  readonly unreadable: number
}

const LEFT_OUT = new Set(['.git', 'node_modules'])
const MAX_BYTES = 16 * 1024 * 1024
const MAX_LINE = 500

function find({ folder, glob = '**', max }: Walk): Walked<string> {
  const hits: string[] = []
  // `push` returns the new length, so with a `max` of 3 the third hit gives false and nothing
  // further is read.
  const unreadable = eachFile(folder, glob, (file) => hits.push(file) < max)
  return { hits, unreadable }
}

function search({ folder, file, glob = '**', max, query, caseSensitive }: Walk & TextQuery & { readonly file?: { readonly name: string; readonly fd: number } | undefined }): Walked<TextHit> {
  // Without the flag `g` the pattern keeps no position between calls of `test`, so one object
  // serves all lines.
  const pattern = patternOf(query, caseSensitive ? 'u' : 'iu')
  const hits: TextHit[] = []
  let unreadable = 0
  const searchIn = (name: string, content: string | number): boolean => {
    try {
      // True means go on: a file that is too large counts as one without hits.
      if (typeof content === 'string' && statSync(content).size > MAX_BYTES) return true
      const lines = decodeText(readFileSync(content))?.text.split(/\r?\n/) ?? []
      return lines.every((text, index) => !pattern.test(text) || hits.push({ file: name, line: index + 1, text: text.slice(0, MAX_LINE) }) < max)
    } catch {
      unreadable++
      return true
    }
  }
  if (file === undefined) unreadable += eachFile(folder, glob, (name) => searchIn(name, join(folder, name)))
  else searchIn(file.name, file.fd)
  return { hits, unreadable }
}

function patternOf(query: string, flags: string): RegExp {
  try {
    return new RegExp(query, flags)
  } catch {
    // A query such as `a(` is no valid expression and is looked for literally.
    return new RegExp(literal(query), flags)
  }
}

/** Calls `take` until it has had enough; gives how many folders could not be read. */
function eachFile(root: string, glob: string, take: (file: string) => boolean): number {
  // As with Git's patterns, one without a folder fits in all of them.
  const pattern = new RegExp(`^${glob.includes('/') ? '' : '(?:.*/)?'}${expressionOf(glob.replace(/^\//, ''))}$`, 'iu')
  // The loop below also reaches folders pushed while it runs, so this list is the queue of a
  // breadth-first walk.
  const folders = ['']
  let unreadable = 0
  for (const folder of folders) {
    try {
      for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
        const name = folder === '' ? entry.name : `${folder}/${entry.name}`
        // A symbolic link is neither a directory nor a file to these entries, so links aren't
        // followed and can't lead in circles.
        if (entry.isDirectory() && !LEFT_OUT.has(entry.name)) folders.push(name)
        else if (entry.isFile() && pattern.test(name) && !take(name)) return unreadable
      }
    } catch {
      unreadable++
    }
  }
  return unreadable
}

/** The system's own matching passes over names that begin with a dot. */
function expressionOf(glob: string): string {
  const parts: Record<string, string> = { '**/': '(?:.*/)?', '**': '.*', '*': '[^/]*', '?': '[^/]', '{': '(?:', '}': ')', ',': glob.includes('{') ? '|' : ',' }
  return glob.replaceAll(/\*\*\/|\*\*|\[[^\]]+\]|./gsu, (part) => parts[part] ?? (part.length > 1 && part.startsWith('[') ? part.replace('[!', '[^') : literal(part)))
}

export const walking = serveThread({ find, search })
