import { basename } from 'node:path'

import type { Invocation } from './analysis.types.ts'
import { findDangers } from './dangers.ts'
import { findOnlyReads } from './find.ts'
import type { Findings } from './findings.ts'
import { readOptions } from './options.ts'
import { gitReads, interpreters, programs, shells, starters } from './programs.ts'
import { sedOnlyReads } from './sed.ts'
import { isUnderstood, type Word } from './word.ts'

export interface Surroundings {
  readonly findings: Findings
  readonly touch: (kind: 'read' | 'write' | 'delete', word: Word) => void
  /** Another program that this one starts. */
  readonly start: (words: readonly Word[]) => void
  /** A command line that this program runs. */
  readonly nest: (text: string) => void
}

/** Run code from their arguments or change what later commands mean, in too many ways to follow. */
const OPAQUE = /^(?:source|\.|alias|enable|hash|shopt|su|script|watch|parallel|entr|complete|bind|coproc)$/

/** Adds what one program does with its arguments. */
export function judge({ program, args }: Invocation, words: readonly Word[], around: Surroundings): void {
  // A program with a path of its own may be anything, whatever it is called.
  const name = /^\/(?:usr\/(?:local\/)?)?s?bin\/[^/]+$/.test(program) ? basename(program) : program
  findDangers(name, args, around.findings)
  if (!onlyReads(name, words, around)) around.findings.changes = true
}

/** What a program starts is judged by itself and doesn't count here. */
function onlyReads(name: string, words: readonly Word[], around: Surroundings): boolean {
  const { findings } = around
  if (name === 'git') return gitOnlyReads(words, around)
  if (name === 'find') return findOnlyReads(words, around)
  if (name === 'sed') return sedOnlyReads(words, around)
  if (name === 'dd') return copyBlocks(words, around)
  if (name === 'eval' || name === 'trap') return runText(name, words, around)
  if (shells.has(name)) return runShell(words, around)
  if (starters.has(name)) return runStarter(name, words, around)
  if (OPAQUE.test(name)) findings.isIncomplete = true
  if (interpreters.test(name) && !words.some(({ text }) => !text.startsWith('-'))) findings.runsInput = true
  if (words.length === 1 && /^(?:--version|--help)$/.test(words[0]?.text ?? '')) return /^[\w.-]+$/.test(name)
  return judgeFiles(name, words, around)
}

function judgeFiles(name: string, words: readonly Word[], { findings, touch }: Surroundings): boolean {
  const usage = programs.get(name)
  if (!usage) return false
  const args = words.map(({ text }) => text)
  // The pattern may come with an option, and then every operand is a file.
  const hasPattern = usage.operands === '-r*' && args.some((arg) => /^(?:-[a-zA-Z]*[ef]|--regexp|--file\b|--files$)/.test(arg))
  const { operands, unknown } = readOptions(args, hasPattern ? { ...usage, operands: 'r*' } : usage)
  for (const option of unknown) findings.unknownOptions.add(`${name} ${option}`)
  if (!/[rwd]/.test(usage.operands)) return usage.isReadonly
  // It may be an option that leads the program to other files, and so may a word that isn't known.
  if (unknown.length > 0 && !usage.isReadonly) findings.isIncomplete = true
  for (const { kind, index, start } of operands) {
    const word = words[index]
    if (!word || (kind === 'other' && word.isKnown) || word.text === '-') continue
    if (kind === 'other') findings.isIncomplete = true
    else touch(kind, start === 0 ? word : { ...word, text: word.text.slice(start) })
  }
  return usage.isReadonly
}

const GIT_VALUES = /^(?:-C|-c|--git-dir|--work-tree|--namespace|--config-env)$/
const LISTING = /^(?:-v+|-a|-r|--all|--list|-l|list|--show-current)$/

function gitOnlyReads(words: readonly Word[], { findings }: Surroundings): boolean {
  const all = words.map(({ text }) => text)
  let at = 0
  while (all[at]?.startsWith('-')) at += GIT_VALUES.test(all[at] ?? '') ? 2 : 1
  const [action = '', ...args] = all.slice(at)
  const before = all.slice(0, at)
  // Settings that are given along can start anything.
  if (before.some((arg) => /^(?:-c|--config-env|--exec-path)/.test(arg)) || !words.every(isUnderstood)) findings.isIncomplete = true
  const canList = /^(?:branch|tag|remote|worktree)$/.test(action) || (action === 'stash' && args.length > 0)
  const lists = canList && args.every((arg) => LISTING.test(arg))
  const leadsElsewhere = args.some((arg) => /^(?:--out|--ext|--text|-O|--open)/.test(arg))
  return (gitReads.has(action) || lists) && !leadsElsewhere && before.every((arg) => arg === '--no-pager' || arg === '-P')
}

function copyBlocks(words: readonly Word[], { touch }: Surroundings): boolean {
  for (const word of words) {
    const [name, file] = word.text.split('=', 2)
    if (file !== undefined && (name === 'if' || name === 'of')) touch(name === 'if' ? 'read' : 'write', { ...word, text: file })
  }
  return false
}

function runText(name: string, words: readonly Word[], { findings, nest }: Surroundings): boolean {
  const code = name === 'eval' ? words : words.slice(0, 1)
  if (code.every(({ isKnown }) => isKnown)) nest(code.map(({ text }) => text).join(' '))
  else findings.runsInput = true
  // It may change the folder and the variables of what follows.
  if (name === 'eval') findings.isIncomplete = true
  return true
}

function runShell(words: readonly Word[], { findings, touch, nest }: Surroundings): boolean {
  const option = words.findIndex(({ text }) => /^-[a-zA-Z]*c[a-zA-Z]*$/.test(text))
  const operand = words.find(({ text }, index) => index > option && !/^[-+]/.test(text))
  if (option >= 0 && operand?.isKnown) {
    nest(operand.text)
    return true
  }
  // Commands from its input, or from something that only exists once it runs.
  if (option >= 0 || !operand?.isKnown) {
    findings.isIncomplete = true
    findings.runsInput = true
  } else {
    touch('read', operand)
  }
  return false
}

/** These have something else before the command. */
const LEADING_OPERANDS: Record<string, number> = { timeout: 1, flock: 1, setarch: 1 }

function runStarter(name: string, words: readonly Word[], { findings, start }: Surroundings): boolean {
  const values = new Set((starters.get(name) ?? '').split(' ').map((option) => option.slice(0, -1)))
  let at = 0
  while (words[at]?.text.startsWith('-')) {
    const text = words[at]?.text ?? ''
    // Only looks a program up.
    if (name === 'command' && /^-[vV]$/.test(text)) return true
    // A text that becomes several arguments.
    if (name === 'env' && /^(?:-[a-z]*S|--split)/.test(text)) findings.isIncomplete = true
    at += values.has(text) ? 2 : 1
  }
  at += LEADING_OPERANDS[name] ?? 0
  while (/^(?:env|sudo|time)$/.test(name) && /^\w+=/.test(words[at]?.text ?? '')) {
    findings.isIncomplete ||= /^(?:PATH|LD_|DYLD_|BASH_ENV|NODE_OPTIONS)/.test(words[at]?.text ?? '')
    at++
  }
  const command = words.slice(at)
  // What comes from the input is added to the arguments.
  if (command.length > 0) start(name === 'xargs' ? [...command, { text: '…', isKnown: false, isPlain: false }] : command)
  return true
}
