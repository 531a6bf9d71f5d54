/**
 * Picks the proxy for an address from the environment variables, unless no_proxy excludes the
 * host. The table gives the rule and usual port by the proxy's own scheme; others count as SOCKS.
 */
const proxies: Readonly<Record<string, { rule: string; port: number }>> = {
  'http:': { rule: 'PROXY', port: 80 },
  'https:': { rule: 'HTTPS', port: 443 },
}
const socks = { rule: 'SOCKS', port: 1080 }

/** The proxy for an address, as "DIRECT" or "PROXY host:port", from the variables that Chromium follows too. */
export function systemProxy(url: string, env: NodeJS.ProcessEnv = process.env): Promise<string> {
  const { protocol, hostname } = new URL(url)
  const variable = (name: string): string | undefined => env[name] ?? env[name.toUpperCase()]
  // "*.example.com" and ".example.com" both become "example.com", which covers the host and its
  // subdomains but not "myexample.com".
  const excluded = (variable('no_proxy') ?? '').split(',').map((entry) => entry.trim().replace(/^\*?\./, '')).filter(Boolean)
  const proxy = variable(`${protocol.slice(0, -1)}_proxy`) ?? variable('all_proxy')
  const direct = !proxy || excluded.some((entry) => entry === '*' || hostname === entry || hostname.endsWith(`.${entry}`))
  if (direct) return Promise.resolve('DIRECT')
  const { protocol: kind, hostname: host, port } = new URL(proxy.includes('://') ? proxy : `http://${proxy}`)
  const { rule, port: usualPort } = proxies[kind] ?? socks
  return Promise.resolve(`${rule} ${host}:${port || usualPort}`)
}
