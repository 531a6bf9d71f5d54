import type { Hunk } from './hunks.ts'

/** The text as it was before one of its changes; all others stay. */
export function takeBack(text: string, { newStart, newLines, lines }: Pick<Hunk, 'newStart' | 'newLines' | 'lines'>): string {
  const all = text.match(/[^\n]*\n|[^\n]+$/g) ?? []
  const older: string[] = []
  for (const [index, line] of lines.entries()) {
    if (line.startsWith('+') || line.startsWith('\\')) continue
    older.push(line.slice(1) + (lines[index + 1]?.startsWith('\\') ? '' : '\n'))
  }
  // A change that leaves no line is named by the one before it.
  const start = newLines === 0 ? newStart : newStart - 1
  return [...all.slice(0, start), ...older, ...all.slice(start + newLines)].join('')
}
