/*
 * Pins how factPlace splits a path into folder and rest, for the Bot's home and a granted folder,
 * with either kind of slash.
 */
import { expect, test } from 'vitest'

import { factPlace } from './factPlace.ts'

const botId = crypto.randomUUID()
const home = `/home/ana/.data/bots/${botId}/home`
const grantScope = { kind: 'workplace', root: '/home/ana/site' } as const

test.each([
  [`${home}/notes/plan.md`, { path: 'notes/plan.md' }],
  [home, { path: '' }],
  [`C:\\data\\bots\\${botId}\\home\\a.txt`, { path: 'a.txt' }],
  ['/home/ana/site/src/a.ts', { path: 'src/a.ts', folder: 'site' }],
  [`${home}/../../other/home/a.txt`, undefined],
  [`${home}-old/a.txt`, undefined],
  ['/home/ana/site/../.ssh/id', undefined],
  ['/etc/hosts', undefined],
])('%s is told by its place', (path, place) => {
  expect(factPlace(path, { botId, grantScope })).toEqual(place)
})
