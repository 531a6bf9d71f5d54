/*
 * Splits the arguments of `find` into the places it searches and the expression behind them, then
 * follows the expression for what its actions do. Commands after `-exec` and its kin go to `start`
 * once for each place and are judged there as programs of their own. Only `-delete` makes the
 * result false; files written by `-fprint` and the like show up in the findings instead.
 */
import type { Surroundings } from './judge.ts'
import { isUnderstood, type Word } from './word.ts'

/** Tests and actions of `find` that change nothing. */
const HARMLESS = new RegExp(`^-(?:${[
  '[HLPadot]', 'and', 'or', 'not', 'i?(?:name|path|regex|wholename|lname)', 'x?type', 'size', '[acm](?:time|min)', 'newer\\w*', 'm(?:ax|in)depth', 'print0?',
  'printf', 'ls', 'prune', 'empty', 'perm', 'user', 'group', '[ug]id', 'readable', 'writable', 'executable', 'links', 'inum', 'samefile', 'follow', 'xdev',
  'mount', 'depth', 'quit', 'true', 'false', 'regextype', 'nouser', 'nogroup', 'daystart', '\\d+',
].join('|')})$`)

export function findOnlyReads(words: readonly Word[], { findings, touch, start }: Surroundings): boolean {
  // The expression begins at the first option other than -H, -L or -P, or at `!` or `(`. In `find
  // -L src -name a` that is position 2, which leaves `src` as the only place.
  const first = words.findIndex(({ text }) => /^(?:-(?![HLP]$)|[!(])/.test(text))
  const beginning = first < 0 ? words.length : first
  const given = words.slice(0, beginning).filter(({ text }) => !/^-[HLP]$/.test(text))
  const places = given.length > 0 ? given : [{ text: '.', isKnown: true, isPlain: true }]
  for (const place of places) touch('read', place)

  let onlyReads = true
  for (let index = beginning; index < words.length; index++) {
    const word = words[index]
    const test = word?.text ?? ''
    if (/^-(?:exec|execdir|ok|okdir)$/.test(test)) {
      // Without an end mark, all the remaining words are taken as the command.
      const end = words.findIndex(({ text }, at) => at > index && (text === ';' || text === '+'))
      const command = words.slice(index + 1, end < 0 ? undefined : end)
      for (const place of places) start(command.map((part) => (part.text.includes('{}') ? fileBelow(place, part) : part)))
      // Goes on behind the command, so that its words aren't mistaken for tests of `find`.
      index = end < 0 ? words.length : end
    } else if (test === '-delete') {
      onlyReads = false
      for (const place of places) touch('delete', place)
    } else if (/^-f(?:print|print0|printf|ls)$/.test(test)) {
      const file = words[++index]
      if (file) touch('write', file)
    } else if (test.startsWith('-') && !HARMLESS.test(test)) {
      findings.unknownOptions.add(`find ${test}`)
    } else if (word && !isUnderstood(word)) {
      // Once expanded, such a word might turn out to be an action.
      findings.isIncomplete = true
    }
  }
  return onlyReads
}

/** Any file below one of the places is what "{}" stands for; within a longer word it may become anything. */
function fileBelow(place: Word, { text }: Word): Word {
  const pattern = place.isKnown ? `${place.text}/` : place.pattern
  return { text, isKnown: false, isPlain: false, ...(text === '{}' && pattern !== undefined && { pattern }) }
}
