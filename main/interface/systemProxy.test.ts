import { expect, test } from 'vitest'

import { parseSystemProxy } from './systemProxy.ts'

test.each([
  ['DIRECT', null],
  ['SOCKS5 10.0.0.1:1080; PROXY 10.0.0.2:0808', 'http://10.0.0.2:808'],
  ['HTTPS [fe80::1]:443', 'https://[fe80::1]:443'],
  ['proxy host:80; PROXY host:0; PROXY host:65536', null],
])('%s', (rules, proxy) => expect(parseSystemProxy(rules)).toBe(proxy))
