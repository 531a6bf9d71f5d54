import { describe, expect, it } from 'vitest'
import type * as z from 'zod'

import { ChatSendSchema } from './chat.ts'
import { NetworkProxyConfigSchema, ProxyAddressSchema, PublicProxyAddressSchema } from './network.ts'
import { AppProfileMethods } from './profile.ts'
import { AppUpdateResultSchema, ReleaseManifestSchema, ReleaseVersionSchema } from './release.ts'

const id = '1f0e9b5c-7a64-4f0e-8a3d-2b5c6d7e8f90'
const ids = (count: number) => Array.from({ length: count }, () => id)
const image = { kind: 'image', name: 'a.png', mimeType: 'image/png', data: 'AAAA' }
const pictures = { kind: 'batch', prompt: 'a cat', count: 2 }
const messageOf = (schema: z.ZodType, value: unknown) => schema.safeParse(value).error?.issues[0]?.message

describe('a new message', () => {
  it.each([
    { botId: id, text: 'hi' },
    { botId: id, topicId: id, text: '   ', attachmentIds: ids(1) },
    { botId: id, newTopic: true, initialMode: 'plan', text: 'hi' },
    { groupId: id, topicId: id, text: 'hi', mentions: ids(2) },
    { groupId: id, threadId: id, topicId: id, text: 'hi' },
    { botId: id, text: '', attachments: [image, image, image], attachmentIds: ids(2) },
    { botId: id, text: 'cats', imageGeneration: pictures },
  ])('may be %j', (message) => {
    expect(ChatSendSchema.parse(message)).toEqual(message)
  })

  it.each([
    [{ text: 'hi' }, 'Invalid chat target'],
    [{ botId: id, newTopic: true, topicId: id, text: 'hi' }, 'Invalid chat target'],
    [{ botId: id, initialMode: 'plan', text: 'hi' }, 'Invalid chat target'],
    [{ groupId: id, threadId: id, mentions: ids(1), text: 'hi' }, 'Invalid chat target'],
    [{ groupId: id, text: 'hi', imageGeneration: pictures }, 'Invalid chat target'],
    [{ botId: id, text: '   ' }, 'Empty message or too many attachments'],
    [{ botId: id, text: 'hi', attachments: [image, image, image], attachmentIds: ids(3) }, 'Empty message or too many attachments'],
  ])('cannot be %j', (message, reason) => {
    expect(messageOf(ChatSendSchema, message)).toBe(reason)
  })
})

describe('a proxy', () => {
  it.each([
    ['http://proxy.local:8080', true, true],
    ['https://[::1]:3128/', true, true],
    ['http://me:p%40ss@proxy.local:8080', true, false],
    ['http://me:%zz@proxy.local', false, false],
    ['socks5://proxy.local:1080', false, false],
    ['http://proxy.local/path', false, false],
    ['http://proxy.local/?a', false, false],
    ['http://proxy.local\n', false, false],
    [`http://${'a'.repeat(2_049)}`, false, false],
  ])('%s: may be entered %s, may be shown %s', (address, entered, shown) => {
    expect(ProxyAddressSchema.safeParse(address).success).toBe(entered)
    expect(PublicProxyAddressSchema.safeParse(address).success).toBe(shown)
  })

  it('has an address while it is in use', () => {
    const config = { enabled: false, address: null, hasCredentials: false }
    expect(NetworkProxyConfigSchema.parse(config)).toEqual(config)
    expect(NetworkProxyConfigSchema.safeParse({ ...config, enabled: true }).success).toBe(false)
    expect(messageOf(ProxyAddressSchema, 'proxy')).toBe('HTTP(S) proxy address required')
  })
})

describe('a release', () => {
  it('has three numbers, and downloads for known systems', () => {
    expect(['1.4.12', '1.2', '1.2.3-beta', 'v1.2.3'].map((version) => ReleaseVersionSchema.safeParse(version).success)).toEqual([
      true,
      false,
      false,
      false,
    ])
    const manifest = { version: '1.2.3', downloads: { 'win32-x64': 'https://example.org/a' } }
    expect(ReleaseManifestSchema.parse(manifest)).toEqual(manifest)
    expect(ReleaseManifestSchema.safeParse({ ...manifest, downloads: { 'beos-x64': 'https://example.org/a' } }).success).toBe(false)
    expect(AppUpdateResultSchema.safeParse({ status: 'available', currentVersion: '1.0.0' }).success).toBe(false)
    expect(AppUpdateResultSchema.safeParse({ status: 'unavailable', currentVersion: '1.0.0' }).success).toBe(true)
  })
})

it('sends feedback only where and when the person agreed', () => {
  const { params } = AppProfileMethods['app.openFeedback']
  const report = { repository: 'me/tool.js', title: ' Broken ', description: 'x', confirmed: true }
  expect(params.parse(report)).toEqual({ ...report, title: 'Broken' })
  for (const fault of [{ confirmed: false }, { title: '  ' }, { repository: 'tool' }, { repository: 'me/../x' }]) {
    expect(params.safeParse({ ...report, ...fault }).success).toBe(false)
  }
})
