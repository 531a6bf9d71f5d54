const RULE = /^\s*(PROXY|HTTPS|HTTP)\s+([A-Za-z0-9.-]{1,253}|\[[0-9A-Fa-f:.]{2,45}\]):(\d{1,5})\s*$/

/** The first HTTP proxy among the system's rules for an address; those for SOCKS and direct connections are passed over. */
export function parseSystemProxy(rules: string): string | null {
  for (const rule of rules.split(';')) {
    const [, kind, host, digits] = RULE.exec(rule) ?? []
    const port = Number(digits)
    if (port >= 1 && port <= 65535) return `${kind === 'HTTPS' ? 'https' : 'http'}://${host}:${port}`
  }
  return null
}
