/*
 * Tests the list of open files: its limit, opening twice, closing, and the place kept for each
 * sheet. Each test starts from `opened`, which fills a new list with files named by their number
 * and returns readers that take a fresh snapshot on each call.
 */
import { expect, test } from 'vitest'

import { OpenFiles } from './openFiles.ts'

/**
 * Shared by all targets, so that the path alone tells their keys apart.
 */
const runId = crypto.randomUUID()
const target = (name: string) => ({ name, source: { runId, path: `/home/ana/${name}` } })

function opened(count: number) {
  const files = new OpenFiles()
  for (let index = 0; index < count; index++) files.open(target(`${index}`))
  const names = () => files.getSnapshot().files.map(({ name }) => name)
  const active = () => files.find(files.getSnapshot().active)?.name
  const key = (name: string): string => files.getSnapshot().files.find((file) => file.name === name)?.key ?? ''
  return { files, names, active, key }
}

test('the thirteenth file takes the place of the first one', () => {
  // The files are 0 to 12; opening 12 drops 0.
  const { names, active } = opened(13)
  expect([names().length, names()[0], names().at(-1), active()]).toEqual([12, '1', '12', '12'])
})

test('a file that is opened again stays where it is, and where it was read', () => {
  const { files, names, active, key } = opened(3)
  files.update(key('0'), { y: 300, zoom: 1.5 })
  files.open(target('0'))
  expect([names(), active()]).toEqual([['0', '1', '2'], '0'])
  expect(files.find(key('0'))).toMatchObject({ reopened: 1, reading: { y: 300, zoom: 1.5 } })
})

test('the next file is shown in place of a closed one', () => {
  const { files, active, key } = opened(5)
  // Closing 2 shows 3, which moves into its position. With 1 and 3 left, closing 3 finds nothing
  // at that position and falls back to the last file, 1.
  files.activate(key('2'))
  files.close(key('2'))
  expect(active()).toBe('3')
  files.close(key('0'))
  expect(active()).toBe('3')
  files.close(key('4'))
  files.close(key('3'))
  expect(active()).toBe('1')
  files.close(key('1'))
  expect(active()).toBeUndefined()
})

test('each sheet keeps its place, until the file is read anew', () => {
  const { files, key } = opened(1)
  const [file, place] = [key('0'), () => files.find(key('0'))?.reading]
  files.update(file, { x: 40, y: 300, revision: 'a', zoom: 2 })
  // Leaving sheet 0 stores 40 and 300 for it; sheet 2 has no entry yet and begins at 0, 0.
  files.selectSheet(file, 2)
  expect(place()).toMatchObject({ sheet: 2, x: 0, y: 0 })
  files.selectSheet(file, 0)
  expect(place()).toMatchObject({ sheet: 0, x: 40, y: 300 })
  files.restart(file)
  expect(place()).toEqual({ page: 0, sheet: 0, x: 0, y: 0, zoom: 2, sheets: {}, revision: undefined })
})
