import { expect, it } from 'vitest'

import { GuiHostMethods } from './gui.ts'
import { HostMethods } from './methods.ts'

const id = '1f0e9b5c-7a64-4f0e-8a3d-2b5c6d7e8f90'

it.each<[keyof HostMethods, unknown]>([
  ['host.pickFolder', undefined],
  ['host.pickFile', { defaultPath: '/a', filters: [{ name: 'Text', extensions: ['txt'] }] }],
  ['host.openPath', { path: 'a', allowedRoots: ['/a'] }],
  ['host.notify', { title: 'Done', body: 'All of it', botId: id }],
  ['host.secrets.encrypt', { plain: 'key' }],
  ['host.secrets.decrypt', { cipher: new Uint8Array([1]) }],
  ['host.updates.proxy', { url: 'http://me:pass@proxy.local:8080' }],
  ['host.updates.proxy', {}],
])('%s takes %j', (method, params) => {
  expect(HostMethods[method].params.parse(params)).toEqual(params)
})

it.each<[keyof HostMethods, unknown]>([
  ['host.pickFolder', { defaultPath: 'a' }],
  ['host.openPath', { path: 'a', allowedRoots: [] }],
  ['host.openExternal', { url: 'file:///etc/passwd' }],
  ['host.notify', { title: ' ', body: 'x', botId: id }],
  ['host.secrets.encrypt', { plain: '!command' }],
  ['host.secrets.encrypt', { plain: 'key ' }],
  ['host.secrets.decrypt', { cipher: 'text' }],
  ['host.skills.takeDrop', { dropId: 'mine' }],
])('%s refuses %j', (method, params) => {
  expect(HostMethods[method].params.safeParse(params).success).toBe(false)
})

it('lets a confirmation name only buttons that it has', () => {
  const { params } = GuiHostMethods['gui.confirm']
  const box = { message: 'Really?', buttons: ['Yes', 'No'], cancelId: 1 }
  expect([box, { ...box, cancelId: 2 }, { ...box, defaultId: 2 }].map((value) => params.safeParse(value).success)).toEqual([
    true,
    false,
    false,
  ])
})
