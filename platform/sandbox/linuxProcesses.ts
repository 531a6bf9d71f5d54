import { readFile } from 'node:fs/promises'

/** The sandbox's own processes, which end with the command's. */
const OWN = new Set(['bwrap', 'seccomp', 'socat'])
const LISTENING = '0A'

/** Everything that runs below a process but the sandbox itself, the youngest first. */
export async function processTree(pid: number | undefined): Promise<number[]> {
  if (pid === undefined) return []
  const [name, children] = await Promise.all([read(`/proc/${pid}/comm`), read(`/proc/${pid}/task/${pid}/children`)])
  const below = await Promise.all(children.split(' ').filter(Boolean).map((child) => processTree(Number(child))))
  return [...below.flat(), ...(OWN.has(name.trim()) ? [] : [pid])]
}

/** The ports on which somebody listens in the network that a process sees. */
export async function listeningPorts(pid: number): Promise<number[]> {
  const tables = await Promise.all([read(`/proc/${pid}/net/tcp`), read(`/proc/${pid}/net/tcp6`)])
  const ports = tables.flatMap((table) => table.split('\n').slice(1)).flatMap((line) => {
    const [, local = '', , state] = line.trim().split(/\s+/)
    return state === LISTENING ? [parseInt(local.slice(local.lastIndexOf(':') + 1), 16)] : []
  })
  return [...new Set(ports)].sort((a, b) => a - b)
}

/** What has ended reads as nothing. */
const read = (file: string): Promise<string> => readFile(file, 'utf8').catch(() => '')
