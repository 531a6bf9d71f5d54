import { expect, test } from 'vitest'

import { readServers } from './readServers.ts'
import { takeKeys } from './takeKeys.ts'

const id = '01234567-89ab-4def-8123-456789abcdef'
const prefix = 'IMPORT_0123456789AB4DEF8123456789ABCDEF_'

const read = (configuration: unknown, moveCommandKeyTo?: string) => {
  const text = typeof configuration === 'string' ? configuration : JSON.stringify(configuration)
  return takeKeys(readServers(text).manifest, id, { hasSaved: (name) => name === 'SHOP', moveCommandKeyTo })
}

test('keys go out of a configuration, whether it holds them, leaves them open or names a saved one', () => {
  const { manifest, held, requiredKeys, plainFields, savedKeys } = read({
    mcpServers: {
      files: { command: 'node', args: ['a.js'], env: { API_KEY: 'plain-looking', REGION: 'eu', PORT: 80, AUTH: 'ghp_0123456789abcdefghij', OTHER: '${input:other}' } },
      shop: { type: 'http', url: 'https://shop.example.com/mcp', headers: { Authorization: 'Bearer ${secret:SHOP}', 'X-Api-Key': 'Token <your key>' }, disabled: true },
    },
  })
  const [files, shop] = manifest.servers
  const reference = (name: string) => `\${secret:${prefix}${name}}`
  expect(files).toMatchObject({ env: { API_KEY: reference('S1_API_KEY'), REGION: 'eu', PORT: '80', AUTH: reference('S1_AUTH'), OTHER: reference('S1_OTHER') } })
  expect(shop).toMatchObject({ headers: { Authorization: 'Bearer ${secret:SHOP}', 'X-Api-Key': `Token ${reference('S2_X_API_KEY')}` }, networkDomains: ['shop.example.com'] })
  expect([...held]).toEqual([[`${prefix}S1_API_KEY`, 'plain-looking'], [`${prefix}S1_AUTH`, 'ghp_0123456789abcdefghij']])
  expect(requiredKeys.map(({ label }) => label)).toEqual(['OTHER', 'X-Api-Key'])
  expect(plainFields.map(({ label }) => label)).toEqual(['API_KEY'])
  expect(savedKeys).toEqual([{ serverId: 'shop', names: ['SHOP'] }])
  expect(JSON.stringify(manifest)).not.toContain('ghp_')
})

test('a key on the command line moves to a variable, with the option that named it', () => {
  const server = { command: 'npx', args: ['-y', 'notes', '--token', 'abc123', '--verbose'] }
  expect(() => read(server)).toThrow('connector_paste_moveCommandKey')
  const { manifest, held } = read(server, 'NOTES_TOKEN')
  expect(manifest.servers).toMatchObject([{ id: 'npx', args: ['-y', 'notes', '--verbose'], env: { NOTES_TOKEN: `\${secret:${prefix}NOTES_TOKEN}` } }])
  expect([...held.values()]).toEqual(['abc123'])
})

test.each<[unknown, string]>([
  ['{', 'json'], ['[]', 'shape'], [{ mcpServers: [] }, 'shape'], [{ command: 'a', shell: true }, 'unknownField'], [{ command: 'a', url: 'https://a.example.com' }, 'target'],
  [{ command: 'a', type: 'http' }, 'transport'], [{ command: 'a', args: 'b' }, 'arguments'], [{ command: 'a', env: { '1': 'b' } }, 'variables'], [{ url: 'file:///a' }, 'url'],
  [{ url: 'https://ada:pass@a.example.com' }, 'url'], [{ url: 'https://a.example.com', headers: { A: 'b\nc' } }, 'headers'], [{ command: 'a', startupTimeoutSec: 0 }, 'timeout'],
  [{ command: 'a', cwd: 5 }, 'workingDirectory'],
  [{ schemaVersion: 1, id: 'a', version: '1', name: { zh: 'a', en: 'a' }, description: { zh: '', en: '' }, servers: [{ id: 'a', transport: 'stdio', command: '', args: [], env: {}, networkDomains: [], auth: { kind: 'none', secretNames: [] } }] }, 'command'],
])('refuses %j', (configuration, reason) => {
  expect(() => read(configuration)).toThrow(`connector_paste_${reason}`)
})

test('refuses an address with a key in it', () => {
  expect(() => read({ url: 'https://a.example.com/mcp?api_key=abc' })).toThrow('connector_url_credential_unsupported')
})
