import type { Api } from './customProvider.ts'

export function isPrivateIpv4(host: string): boolean {
  const parts = /^(\d+)\.(\d+)\.\d+\.\d+$/.exec(host)
  if (!parts) return false
  const [first, second] = [Number(parts[1]), Number(parts[2])]
  return first === 10 || (first === 172 && second >= 16 && second <= 31) || (first === 192 && second === 168)
}

export function loopbackProviderHost(host: string): boolean {
  return host === 'localhost' || host === '[::1]' || /^127\.\d+\.\d+\.\d+$/.test(host)
}

const isUniqueLocalIpv6 = (host: string) => /^\[f[cd][0-9a-f]{2}:/i.test(host)

/** The version at the end of an endpoint's path, such as "v1" or "v1beta". */
export function explicitProviderEndpointVersion(endpoint: URL): string | undefined {
  const last = endpoint.pathname.replace(/\/+$/, '').split('/').at(-1) ?? ''
  return /^v\d+(?:[a-z]+\d*)?$/i.test(last) ? last : undefined
}

export function supportsProviderEndpointVersion(endpoint: URL, api: Api): boolean {
  const version = explicitProviderEndpointVersion(endpoint)
  return api !== 'anthropic-messages' || version === undefined || version === 'v1'
}

/**
 * Reads an endpoint that another application offers. It is refused when it hides something from the person who reviews
 * it, or when keys would travel in the clear to a host outside this computer and its own network.
 */
export function parseProviderImportEndpoint(text: string, api?: Api): URL | undefined {
  const authority = /^https?:\/\/([^/]+)/i.exec(text)?.[1]
  if (authority === undefined || authority.includes('@') || /[\s\\?#\p{Cc}\p{Cf}]/u.test(text)) return undefined
  const endpoint = URL.parse(text)
  if (!endpoint || endpoint.username || endpoint.password || endpoint.search || endpoint.hash || endpoint.port === '0') {
    return undefined
  }
  if (api && !supportsProviderEndpointVersion(endpoint, api)) return undefined
  const { protocol, hostname } = endpoint
  const mayBePlain = loopbackProviderHost(hostname) || isPrivateIpv4(hostname) || isUniqueLocalIpv6(hostname)
  return protocol === 'https:' || mayBePlain ? endpoint : undefined
}
