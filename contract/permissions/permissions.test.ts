/*
 * Pins down how permission settings, host names, sites and SSH hosts are read from input. Some
 * schemas tidy what they get and others refuse anything not yet in its final form, and the tables
 * of examples show which does which.
 */
import { expect, it } from 'vitest'

import { DomainSchema } from './network.ts'
import { PermissionLevelsSchema, PermissionsSetSchema } from './settings.ts'
import { ConnectorAllowedSiteSchema, connectorEndpointSite, ConnectorNetworkSiteSchema, CredentialSiteSchema } from './site.ts'
import { SshHostsSettingsSchema } from './sshHosts.ts'

// A missing connector or settings_change is filled in with "ask", never with "always". Taking web
// away must fail, as it has no such default.
it('reads categories that older settings lack as "ask", and needs the others', () => {
  const older = Object.fromEntries(
    ['run_command', 'computer', 'read_file', 'list_dir', 'write_file', 'read_ai_config', 'read_messages', 'send_out', 'web'].map(
      (category) => [category, 'always'],
    ),
  )
  expect(PermissionLevelsSchema.parse(older)).toMatchObject({ web: 'always', connector: 'ask', settings_change: 'ask' })
  expect(PermissionLevelsSchema.safeParse({ ...older, web: undefined }).success).toBe(false)
})

// A null level is kept in the parsed result and not dropped.
it('changes one scope at a time', () => {
  const botId = crypto.randomUUID()
  expect(PermissionsSetSchema.parse({ botId, levels: { web: null } })).toEqual({ botId, levels: { web: null } })
  expect(PermissionsSetSchema.safeParse({ botId, groupId: botId }).success).toBe(false)
  expect(PermissionsSetSchema.safeParse({ levels: { fly: 'ask' } }).success).toBe(false)
})

// Refused input has no data, so undefined in the second column means a refusal. A label holds at
// most 63 characters, hence the 64 in the last row.
it.each([
  [' Example.COM ', 'example.com'],
  ['localhost', 'localhost'],
  ['a..b', undefined],
  ['a.', undefined],
  ['-a.b', undefined],
  [`${'a'.repeat(64)}.b`, undefined],
])('the domain %j is %s', (text, domain) => {
  expect(DomainSchema.safeParse(text).data).toBe(domain)
})

// Ports 80 and 443 and a final dot are dropped, other ports stay, and international names become
// punycode. "exam%70le.com" would decode to example.com, yet it is refused and not rewritten.
it.each([
  ['Example.com.:443', 'example.com'],
  ['example.com:80', 'example.com'],
  ['example.com:8443', 'example.com:8443'],
  ['bücher.example', 'xn--bcher-kva.example'],
  ['example.com:0', undefined],
  ['example.com:70000', undefined],
  ['example.com/a', undefined],
  ['user@example.com', undefined],
  ['exam%70le.com', undefined],
])('the site %j is %s', (text, site) => {
  expect(ConnectorNetworkSiteSchema.safeParse(text).data).toBe(site)
})

// Nothing is normalised here: a final slash, the default port or a capital letter is enough for a
// refusal.
it.each([
  ['https://example.com', true],
  ['http://example.com:8080', true],
  ['https://example.com/', false],
  ['https://example.com:443', false],
  ['https://Example.com', false],
  ['https://a@example.com', false],
  ['ftp://example.com', false],
])('%s is an origin: %s', (text, isOrigin) => {
  expect(CredentialSiteSchema.safeParse(text).success).toBe(isOrigin)
})

// A name with a leading dash would reach ssh as an option, and an identity with ".." would point
// outside its folder. The limit is 64 hosts.
it('keeps SSH hosts to safe names', () => {
  const hosts = (names: string[], identity = 'id_ed25519') =>
    SshHostsSettingsSchema.safeParse(Object.fromEntries(names.map((name) => [name, { enabled: true, identity }]))).success
  expect(hosts(Array.from({ length: 64 }, (_, index) => `host${index}`))).toBe(true)
  expect(hosts(Array.from({ length: 65 }, (_, index) => `host${index}`))).toBe(false)
  expect([hosts(['-oProxyCommand=a']), hosts(['a'], '..'), hosts(['a'], '../key')]).toEqual([false, false, false])
})

// Local endings count only at the end of the name and as a whole label: a.lan is refused, while
// a.lan.example.org and plan.org pass. A port doesn't hide them, as db.test:81 shows.
it.each([
  ['docs.example.com', true], ['a.lan.example.org:8443', true], ['plan.org', true],
  ['127.0.0.1', false], ['printer', false], ['a.lan', false], ['db.test:81', false], ['home.arpa', false], ['x.home.arpa', false],
])('lets a connection reach only public websites by itself: %s is %s', (site, isPublic) => {
  expect(ConnectorAllowedSiteSchema.safeParse(site).success).toBe(isPublic)
})

// URL keeps port 80 on an https address because it isn't that scheme's default, so the function
// has to drop it itself.
it.each([
  ['https://a.example.com./mcp', 'a.example.com'], ['https://a.example.com:80/', 'a.example.com'], ['http://a.example.com:8443/', 'a.example.com:8443'],
])('knows the site of %s', (address, site) => {
  expect(connectorEndpointSite(new URL(address))).toBe(site)
})
