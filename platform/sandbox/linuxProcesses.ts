import { readFile } from 'node:fs/promises'

/** The sandbox's own processes, which end with the command's. */
const OWN = new Set(['bwrap', 'seccomp', 'socat'])
const LISTENING = '0A'
/** As the kernel writes "::1". */
const ONLY_IPV6 = '00000000000000000000000001000000'

/** Everything that runs below a process but the sandbox itself, the youngest first. */
export async function processTree(pid: number | undefined): Promise<number[]> {
  if (pid === undefined) return []
  const [name, children] = await Promise.all([read(`/proc/${pid}/comm`), read(`/proc/${pid}/task/${pid}/children`)])
  const below = await Promise.all(children.split(' ').filter(Boolean).map((child) => processTree(Number(child))))
  return [...below.flat(), ...(OWN.has(name.trim()) ? [] : [pid])]
}

/** Where somebody listens in the network that a process sees: an address of the computer itself for each port. */
export async function listeners(pid: number): Promise<Map<number, string>> {
  const [ipv6, ipv4] = await Promise.all([read(`/proc/${pid}/net/tcp6`), read(`/proc/${pid}/net/tcp`)])
  const found = new Map<number, string>()
  for (const line of `${ipv6}\n${ipv4}`.split('\n')) {
    const [, local = '', , state] = line.trim().split(/\s+/)
    const [address = '', port = ''] = local.split(':')
    if (state === LISTENING) found.set(parseInt(port, 16), address === ONLY_IPV6 ? '[::1]' : '127.0.0.1')
  }
  return found
}

/** What has ended reads as nothing. */
const read = (file: string): Promise<string> => readFile(file, 'utf8').catch(() => '')
