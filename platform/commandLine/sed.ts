/*
 * Judges a `sed` call: options and script are told apart from the files, the files go to `touch`,
 * and whatever isn't understood marks the findings incomplete. The result only tells whether an
 * in-place option is absent, so it must be read together with the findings.
 */
import type { Surroundings } from './judge.ts'
import { readOptions } from './options.ts'
import { isUnderstood, type Word } from './word.ts'

const USAGE = {
  operands: '-r*', options: '-nErsuz -e= -f< --expression= --quiet --silent --regexp-extended --null-data --separate', isReadonly: true,
}
const IN_PLACE = /^(?:-[nErsuz]*i|--in-place)/

const ADDRESS = String.raw`(?:\d+|\$|/(?:[^/\\\n]|\\.)*/)`
/**
 * `\1` is the separator that `STEP` captures, so `ADDRESS` must not capture anything. In `s|a|b|`
 * each part ends at the next bare `|`.
 */
const PART = String.raw`(?:(?!\1)[^\\\n]|\\.)*`
/** Prints, removes and replaces. Other steps write files and start programs. */
const STEP = new RegExp(String.raw`^\s*(?:${ADDRESS}(?:,(?:${ADDRESS}|\+\d+))?)?\s*!?(?:[pdq=]|s([/|#,:@])${PART}\1${PART}\1[gpiI\d]*)\s*$`)

export function sedOnlyReads(words: readonly Word[], { findings, touch }: Surroundings): boolean {
  const rest = words.filter(({ text }) => !IN_PLACE.test(text))
  const isInPlace = rest.length < words.length
  const args = rest.map(({ text }) => text)
  const { given } = readOptions(args, USAGE)
  const hasScript = given.has('-e') || given.has('--expression')
  // With `-e` the script is no operand: in `sed -e p a`, `a` is already a file.
  const { operands, unknown } = readOptions(args, hasScript ? { ...USAGE, operands: 'r*' } : USAGE)
  for (const option of unknown) findings.unknownOptions.add(`sed ${option}`)

  const scripts = operands.flatMap(({ kind, index, start }) => (kind === 'other' ? [args[index]?.slice(start) ?? ''] : []))
  const steps = scripts.flatMap((script) => script.split(/[;\n]/))
  // What a file of steps does isn't known.
  const isHarmless = !given.has('-f') && steps.every((step) => step.trim() === '' || STEP.test(step))
  if (!isHarmless || !rest.every(isUnderstood)) findings.isIncomplete = true
  for (const { kind, index } of operands) {
    const word = rest[index]
    if (word && kind === 'read') touch(isInPlace ? 'write' : 'read', word)
  }
  return !isInPlace
}
