import type { Section } from '../section.ts'

/** The proxy through which everything leaves the computer. */
export const section = {
  'network.title': ['网络代理', 'Network proxy'],
  'network.enabled': ['使用代理', 'Use a proxy'],
  'network.short': ['只有通过代理才能上网时需要', 'For networks that reach the internet only through one'],
  'network.address': ['代理地址', 'Proxy address'],
  'network.note': [
    '地址里可以带用户名和密码。它们保存在系统密钥环中，不会再显示。',
    'The address may carry a user name and a password. They go to your system’s keyring and are not shown again.',
  ],
  'network.placeholder': ['http://proxy.example.com:8080', 'http://proxy.example.com:8080'],
  'network.socks': ['不支持 SOCKS 代理，请使用 HTTP 代理。', 'SOCKS proxies aren’t supported. Use an HTTP proxy.'],
  'network.systemSuggested': ['这是系统设置里的代理', 'Found in your system’s settings'],
  'network.savedAccount': ['已保存用户名和密码', 'A user name and a password are saved'],
  'network.clearAccount': ['移除', 'Remove'],
  'network.test': ['测试', 'Test'],
  'network.connected': ['通过 {address} 可以上网。', 'The connection through {address} works.'],
  'network.disabled': ['代理没有开启。', 'The proxy is off.'],
  'network.proxy_unavailable': ['无法连接到 {address}。', '{address} can’t be reached.'],
  'network.proxy_auth_failed': ['{address} 没有接受用户名或密码。', '{address} did not accept the user name or password.'],
  'network.credentials_unavailable': ['读不到 {address} 的用户名和密码。', 'The user name and password for {address} could not be read.'],
  'network.destination_unavailable': ['{address} 有响应，但无法通过它上网。', '{address} answers, but nothing can be reached through it.'],
  'network.timeout': ['{address} 没有及时响应。', '{address} did not respond in time.'],
  'network.localBypass': ['这台电脑上的地址不经过代理。', 'Addresses on this computer don’t go through it.'],
} as const satisfies Section
