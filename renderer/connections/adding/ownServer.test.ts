import { expect, test } from 'vitest'

import { type OwnServer, ownServerManifest } from './ownServer.ts'

const form = (change: Partial<OwnServer>): OwnServer => ({
  target: './server a', online: false, name: '', auth: 'none', key: '', savedKey: '', args: undefined, variables: [], sites: '', cwd: '', timeout: '', ...change,
})

test.each([
  ['a wait that is no whole number', { timeout: '1.5' }, 'timeout'],
  ['a wait beyond the longest', { timeout: '301' }, 'timeout'],
  ['a password in the address', { online: true, target: 'https://a:b@example.com' }, 'url'],
  ['a key with a blank', { online: true, target: 'https://example.com', auth: 'bearer', key: 'a b' }, 'key'],
  ['no key at all', { online: true, target: 'https://example.com', auth: 'bearer' }, 'key'],
  ['two commands', { target: 'a | b' }, 'command'],
  ['a value without a name', { variables: [{ name: '', value: 'x' }] }, 'variables'],
  ['a name given twice', { variables: [{ name: 'A', value: '' }, { name: 'A', value: 'x' }] }, 'variables'],
  ['a site in the own network', { sites: 'example.com, 10.0.0.1' }, 'sites'],
] as const)('%s is refused', (_case, change, fault) => expect(ownServerManifest(form(change))).toBe(fault))

test('what was filled in becomes one server', () => {
  const local = ownServerManifest(form({ args: ['', 'b'], variables: [{ name: '', value: '' }, { name: 'A', value: '1' }], sites: 'docs.example.com\nexample.com', cwd: ' /work ', timeout: '90' }))
  expect(local).toMatchObject({
    name: { en: 'server' },
    servers: [{ command: './server', args: ['', 'b'], env: { A: '1' }, networkDomains: ['docs.example.com', 'example.com'], cwd: '/work', startupTimeoutSec: 90 }],
  })
  const remote = ownServerManifest(form({ online: true, target: 'https://Example.com:443/mcp', name: 'Notes', auth: 'bearer', savedKey: 'notes_key' }))
  expect(remote).toMatchObject({
    name: { en: 'Notes' }, description: { en: 'example.com' },
    servers: [{ url: 'https://example.com/mcp', headers: { Authorization: 'Bearer ${secret:NOTES_KEY}' }, networkDomains: ['example.com'] }],
  })
})
