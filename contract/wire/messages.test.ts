/*
 * Checks the shapes that pass over the owner's socket, the descriptor by which clients find it,
 * and the default preferences. The tables share one valid auth message and one control envelope,
 * and most refused rows differ from a valid message in a single detail.
 */
import { describe, expect, it } from 'vitest'

import { BackgroundDescriptorSchema } from './descriptor.ts'
import { BackgroundWireSchema } from './messages.ts'
import { BackgroundPreferencesSchema } from './preferences.ts'

const uuid = '6f1c2b1e-8a7d-4a3c-9a55-0d2c1c7b4e10'
/**
 * 64 lowercase hex digits, exactly what the token pattern takes; upper case or the 63 digits left
 * by slice(1) fail it.
 */
const token = 'ab'.repeat(32)
const auth = { kind: 'auth', pid: 4, protocol: 1, version: '1.0.0:abc', token, instance: uuid }
const control = (record: object) => ({ kind: 'control', id: uuid, control: record })

describe('messages on the owner’s socket', () => {
  it.each([
    auth,
    { ...auth, clientKind: 'acp' },
    { kind: 'ping' },
    control({ type: 'attach', island: true }),
    control({ type: 'focus', at: '2026-01-02T03:04:05.678Z' }),
    control({ type: 'navigate', target: { botId: uuid, tab: 'topics', conversationId: uuid, messageId: uuid } }),
    control({ type: 'navigate', target: { view: 'role-import', kind: 'role', id: 'backend-dev', version: 1 } }),
    control({ type: 'preferences', patch: { exitBehavior: 'stop' } }),
    control({ type: 'acp-attach', client: { name: 'Editor', version: '1' } }),
    { kind: 'reply', id: uuid, ok: true, result: null },
    { kind: 'reply', id: uuid, ok: false, code: -32_603 },
    { kind: 'business', message: { jsonrpc: '2.0' } },
    { kind: 'island', presentation: null },
    { kind: 'browser-frame-ack', botId: 'b', seq: 0 },
    { kind: 'acp-error', code: 'acp_busy' },
  ])('accepts %j', (message) => {
    // Comparing with the input also shows that parsing neither strips nor adds a field.
    expect(BackgroundWireSchema.parse(message)).toEqual(message)
  })

  // Flags such as island are literal true or absent, so false is refused rather than read as
  // absent.
  it.each([
    { ...auth, protocol: 2 },
    { ...auth, token: token.toUpperCase() },
    { ...auth, token: token.slice(1) },
    { kind: 'ping', at: 1 },
    { kind: 'business' },
    { kind: 'reply', id: uuid, ok: false, code: -1 },
    { kind: 'unknown' },
    control({ type: 'attach', island: false }),
    control({ type: 'focus', at: 'yesterday' }),
    control({ type: 'navigate', target: { botId: uuid, tab: 'topics', messageId: uuid } }),
    control({ type: 'navigate', target: { view: 'settings', botId: uuid } }),
    control({ type: 'navigate', target: { view: 'role-import', kind: 'role', id: 'Backend', version: 1 } }),
    control({ type: 'preferences', patch: { loginDefaultApplied: true } }),
    control({ type: 'acp-attach', client: { name: 'Edi\ntor', version: '1' } }),
  ])('refuses %j', (message) => {
    expect(BackgroundWireSchema.safeParse(message).success).toBe(false)
  })
})

describe('the owner’s descriptor', () => {
  const descriptor = {
    protocol: 1,
    instance: uuid,
    version: '1',
    endpoint: '/home/me/.veskbot/background-runtime/owner.sock',
    token,
    pid: 1,
    utilityPid: null,
  }
  it('holds its seven fields and no other', () => {
    expect(BackgroundDescriptorSchema.parse(descriptor)).toEqual(descriptor)
    expect(BackgroundDescriptorSchema.safeParse({ ...descriptor, extra: 1 }).success).toBe(false)
    // utilityPid may be null, when there is no brain, but it can't be left out.
    expect(BackgroundDescriptorSchema.safeParse({ ...descriptor, utilityPid: undefined }).success).toBe(false)
  })

  // Ports 1023 and 65536 match the pattern's four or five digits and fail only the range check
  // after it; 02048 fails the pattern by its leading zero. The last path has 241 characters with
  // its slash, one over the limit, and owner.sock is neither a loopback endpoint nor an absolute
  // path.
  it.each([
    ['tcp:127.0.0.1:1024', true],
    ['tcp:127.0.0.1:65535', true],
    ['tcp:127.0.0.1:1023', false],
    ['tcp:127.0.0.1:65536', false],
    ['tcp:127.0.0.1:02048', false],
    ['tcp:10.0.0.1:2048', false],
    ['owner.sock', false],
    [`/${'a'.repeat(240)}`, false],
  ])('takes the endpoint %s: %s', (endpoint, accepted) => {
    expect(BackgroundDescriptorSchema.safeParse({ ...descriptor, endpoint }).success).toBe(accepted)
  })
})

// Both fields have defaults, so a record without them still parses.
it('gives an empty record the preferences of a new installation', () => {
  expect(BackgroundPreferencesSchema.parse({})).toEqual({ exitBehavior: 'continue', startAtLogin: false })
})
