import { BlockList, isIP } from 'node:net'

/** How the mesh VPN that most people use names their devices: a device, the person's network, then this. */
const MESH_DEVICE = /^(?:[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?\.){2,}ts\.net$/
const MULTICAST_NAME = /^(?:[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?\.)+local$/

const localNetwork = ranges('10.0.0.0/8', '172.16.0.0/12', '192.168.0.0/16', '169.254.0.0/16')
const carrierNetwork = ranges('100.64.0.0/10')
const notPublic = ranges(
  '0.0.0.0/8', '10.0.0.0/8', '100.64.0.0/10', '127.0.0.0/8', '169.254.0.0/16', '172.16.0.0/12', '192.0.0.0/24', '192.0.2.0/24',
  '192.168.0.0/16', '198.18.0.0/15', '198.51.100.0/24', '203.0.113.0/24', '224.0.0.0/4', '240.0.0.0/4',
)
/** What proxies in a tunnel hand out in place of a name's real addresses. */
const fakeAddresses = ranges('198.18.0.0/15')
const globalIPv6 = ranges('2000::/3')
const notPublicIPv6 = ranges('2001::/32', '2001:db8::/32', '2002::/16')

/** The host in its normal form when it belongs to the network around this computer. */
export function privateNetworkHost(host: string): string | undefined {
  const name = bare(host)
  if (name === '' || name.length > 253 || /[\s/@%]/.test(name)) return undefined
  const address = ipv4(name.startsWith('::ffff:') ? name.slice('::ffff:'.length) : name)
  if (address) return localNetwork.check(address) ? name : undefined
  if (ipv6(name)) return /^(?:f[cd][0-9a-f]{0,2}|fe[89ab][0-9a-f]?):/.test(name) ? name : undefined
  return MULTICAST_NAME.test(name) ? name : undefined
}

/** The same for a browser, which also reaches carriers' shared networks and a person's devices in a mesh VPN. */
export function browserPrivateNetworkHost(host: string): string | undefined {
  const name = bare(host)
  const address = ipv4(name)
  if (address && carrierNetwork.check(address)) return name
  if (name.length <= 253 && MESH_DEVICE.test(name)) return name
  return privateNetworkHost(name)
}

/** Scheme, host and port of a private-network URL, always in one spelling. */
export function privateNetworkOrigin(text: string): string | undefined {
  const url = URL.parse(text)
  if (!url || url.username || url.password) return undefined
  const scheme = { 'http:': 'http:', 'ws:': 'http:', 'https:': 'https:', 'wss:': 'https:' }[url.protocol]
  const host = browserPrivateNetworkHost(url.hostname)
  if (!scheme || !host) return undefined
  return `${scheme}//${ipv6(host) ? `[${host}]` : host}:${url.port || (scheme === 'https:' ? '443' : '80')}`
}

/** Whether anybody on the internet could have this address. */
export function isPublicAddress(address: string): boolean {
  const mapped = mappedIPv4(address)
  if (mapped) return isPublicAddress(mapped)
  const family = isIP(address)
  if (family === 4) return !notPublic.check(address)
  return family === 6 && globalIPv6.check(address, 'ipv6') && !notPublicIPv6.check(address, 'ipv6')
}

export const isFakeAddress = (address: string): boolean => isIP(address) === 4 && fakeAddresses.check(address)

export function isIpLiteral(host: string): boolean {
  const name = bare(host)
  return ipv4(name) !== undefined || ipv6(name)
}

function bare(host: string): string {
  return host.trim().toLowerCase().replace(/^\[/, '').replace(/\]$/, '').replace(/\.$/, '')
}

/** The address without leading zeros, which read as decimal here. */
function ipv4(text: string): string | undefined {
  if (!/^\d{1,3}(?:\.\d{1,3}){3}$/.test(text)) return undefined
  const address = text.split('.').map(Number).join('.')
  return isIP(address) === 4 ? address : undefined
}

const ipv6 = (text: string): boolean => text.includes(':') && /^[0-9a-f:.]+$/.test(text)

function mappedIPv4(address: string): string | undefined {
  const [, dotted, high, low] = /^::ffff:(?:(\d+\.\d+\.\d+\.\d+)|([0-9a-f]{1,4}):([0-9a-f]{1,4}))$/i.exec(address) ?? []
  if (dotted) return isIP(dotted) === 4 ? dotted : undefined
  if (high === undefined || low === undefined) return undefined
  return [high, low].flatMap((group) => [parseInt(group, 16) >> 8, parseInt(group, 16) & 255]).join('.')
}

function ranges(...texts: string[]): BlockList {
  const list = new BlockList()
  for (const text of texts) {
    const [address = '', length] = text.split('/')
    list.addSubnet(address, Number(length), address.includes(':') ? 'ipv6' : 'ipv4')
  }
  return list
}
