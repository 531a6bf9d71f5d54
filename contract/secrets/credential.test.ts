import { expect, it } from 'vitest'

import { looksLikeCredentialName, looksLikeCredentialValue } from './credential.ts'

it.each([
  ['API_KEY', true], ['githubToken', true], ['X-Api-Key', true], ['Authorization', true], ['DB_PASSWORD', true], ['client_secret', true], ['AWS_ACCESS_KEY_ID', true],
  ['maxTokens', false], ['TOKEN_LIMIT', false], ['KEYBOARD', false], ['PATH', false], ['SORT_KEY', false], ['MONKEY', false], ['secretary', false],
])('the name %s speaks of a credential: %s', (name, does) => {
  expect(looksLikeCredentialName(name)).toBe(does)
})

it.each([
  ['Bearer ghp_0123456789abcdefABCDEF', true], ['-----BEGIN RSA PRIVATE KEY-----', true], ['--key=sk-proj-abc123def456ghi789', true],
  ['sk-learn-is-a-library-for-models', false], ['task-0123456789abcdef0123', false], ['npm_config_registry', false], ['', false],
])('%j holds a credential: %s', (text, does) => {
  expect(looksLikeCredentialValue(text)).toBe(does)
})
