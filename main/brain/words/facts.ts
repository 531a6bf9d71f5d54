/*
 * States the date and the working folders, one to a line, with the main folder first and left out
 * of the other writable ones so that it isn't named twice.
 */
import type { Workplace } from '../tools/workplace.ts'

export const facts = {
  date: (date: string, timeZone: string): string => `Today is ${date}, time zone ${timeZone}.`,
  workplace: ({ primary, writable, readonly }: Workplace): string => [
    `Main working folder: ${primary}`,
    ...writable.filter((folder) => folder !== primary).map((folder) => `Working folder: ${folder}`),
    ...readonly.map((folder) => `Working folder, to read only: ${folder}`),
  ].join('\n'),
}
