/*
 * Pins down what the provider contract takes and refuses: secrets, headers, model ids, price keys,
 * cloud set-up, import endpoints and import offers. The schemas are probed through `safeParse`, so
 * a refusal comes back as a result and is not thrown, while the endpoint parser answers with a URL
 * or undefined. Several cases spread one valid object and change a single part, so that a refusal
 * can be traced to that part.
 */
import { describe, expect, it } from 'vitest'

import { CloudConfigSchema, CloudCredentialsSchema } from './cloud.ts'
import { CustomConnectionSchema, CustomProviderInfoSchema } from './customProvider.ts'
import { parseProviderImportEndpoint } from './endpoint.ts'
import { ProviderImportRequestSchema } from './import.ts'
import { AddedModelIdSchema } from './modelReference.ts'
import { SafeSecretSchema } from './values.ts'
import { BuiltinVideoModelSchema } from './videoModel.ts'

// Each value breaks one clause of the refinement: empty, space in front, space behind, a line
// break inside that trimming would leave alone, and a leading "!". The clauses share one message,
// so its wording is part of what is tested.
it.each(['', ' key', 'key ', 'a\nb', '!command'])('refuses the secret %j', (secret) => {
  expect(SafeSecretSchema.safeParse(secret).error?.issues[0]?.message).toBe('Unsafe secret value')
})

it('lets no header break out of its line or become a command', () => {
  const connection = { baseUrl: 'http://localhost:1234/v1', api: 'openai-completions' }
  const withHeader = (value: string) => CustomConnectionSchema.safeParse({ ...connection, headers: { 'X-Team': value } }).success
  // An empty header value passes although an empty secret does not: headers are checked only for
  // line breaks and a leading "!".
  expect([withHeader('a'), withHeader(''), withHeader('a\r\nB: c'), withHeader('!a')]).toEqual([true, true, false, false])
  expect(CustomConnectionSchema.safeParse({ ...connection, baseUrl: 'file:///etc' }).success).toBe(false)
})

it('never gives a saved key back', () => {
  const info = { id: 'a', name: 'A', baseUrl: 'https://a.example', api: 'openai-completions', models: [], hasApiKey: true, headerNames: [] }
  expect(CustomProviderInfoSchema.safeParse(info).success).toBe(true)
  // The same object has just passed without `apiKey`, so the extra key alone causes this refusal.
  expect(CustomProviderInfoSchema.safeParse({ ...info, apiKey: 'secret' }).success).toBe(false)
})

it('takes model ids and price keys of the usual forms', () => {
  const ids = ['org/name:tag', ' gpt-5 ', '-x', '', 'a b', 'a'.repeat(201)]
  // Spaces around an id are tolerated, a space inside is not.
  expect(ids.map((id) => AddedModelIdSchema.safeParse(id).success)).toEqual([true, true, false, false, false, false])
  const priced = (size: string) => BuiltinVideoModelSchema.safeParse({ id: 'a', priceUsdPerSecondBySize: { [size]: 1 } }).success
  // `4K` fails because the pattern has no case-insensitive flag, and `99999x720` because a side
  // has two to four digits.
  expect(['1280x720', '720p', '4k', '4K', '8k', '99999x720'].map(priced)).toEqual([true, true, true, false, false, false])
})

it('bounds what a cloud provider is set up with', () => {
  // "é" is one character but two bytes in UTF-8, so half as many characters give the wanted size;
  // `bytes` should be even, as `repeat` drops a fraction.
  const vertex = (bytes: number) => ({
    providerId: 'google-vertex',
    project: 'p',
    location: 'l',
    auth: { kind: 'serviceAccount', serviceAccountJson: 'é'.repeat(bytes / 2) },
  })
  expect(CloudCredentialsSchema.safeParse(vertex(1024 * 1024)).success).toBe(true)
  // This is 524,289 characters but 1,048,578 bytes. A limit that counted characters would let it
  // through.
  expect(CloudCredentialsSchema.safeParse(vertex(1024 * 1024 + 2)).success).toBe(false)
  const bedrock = { providerId: 'amazon-bedrock', region: 'r', mode: 'profile' }
  expect(CloudConfigSchema.safeParse(bedrock).error?.issues[0]?.message).toBe('Profile name required')
})

describe('an endpoint that another application offers', () => {
  it.each([
    'https://api.example.com/v1',
    'HTTPS://api.example.com',
    'http://localhost:8080/v1',
    'http://127.8.9.10',
    'http://[::1]:3000',
    'http://10.0.0.1',
    'http://172.31.255.255',
    'http://192.168.1.1',
    'http://[fd00::1]/v1',
  ])('may be %s', (endpoint) => {
    expect(parseProviderImportEndpoint(endpoint)).toBeInstanceOf(URL)
  })

  it.each([
    'http://api.example.com',
    'http://172.32.0.1',
    'http://192.169.0.1',
    'ftp://localhost',
    'https:///api.example.com',
    'https://user@api.example.com',
    'https://api.example.com?key=1',
    'https://api.example.com/#a',
    'https://api.example.com:0',
    'https://api.example.com/a b',
    'https://api.example.com\\@evil.example',
    'https://api.exam\u200Bple.com',
  ])('may not be %s', (endpoint) => {
    expect(parseProviderImportEndpoint(endpoint)).toBeUndefined()
  })

  it('has a version that its protocol knows', () => {
    expect(parseProviderImportEndpoint('https://a.example/v1beta/', 'google-generative-ai')).toBeDefined()
    // The protocol is the optional second argument; the version is judged against it, and a slash
    // at the end does not matter.
    expect(parseProviderImportEndpoint('https://a.example/v2', 'anthropic-messages')).toBeUndefined()
    expect(parseProviderImportEndpoint('https://a.example/v1/', 'anthropic-messages')).toBeDefined()
  })
})

describe('an offered provider', () => {
  const offer = { name: 'App', baseUrl: 'https://a.example', api: 'openai-completions', model: 'm', scope: 'default', models: ['m', 'n'] }
  it.each([{}, { scope: 'bot:Ada' }, { key: 'k' }])('is taken with %j', (part) => {
    // The empty part proves that the offer itself is valid, without which the refusals below would
    // show nothing.
    expect(ProviderImportRequestSchema.safeParse({ ...offer, ...part }).success).toBe(true)
  })
  it.each([
    { model: 'other' },
    { scope: 'bot:' },
    { scope: 'bot: Ada' },
    { name: ' App' },
    { name: 'A\u200Bpp' },
    { api: 'openai-responses' },
    { api: 'anthropic-messages', baseUrl: 'https://a.example/v2' },
    { models: [] },
  ])('is refused with %j', (part) => {
    // `model` has to be among `models`, so "other" fails against m and n. A name with a space in
    // front is refused and not trimmed.
    expect(ProviderImportRequestSchema.safeParse({ ...offer, ...part }).success).toBe(false)
  })
})
