import type { NetworkSettings } from '#contract/permissions/network.ts'

/** Whether the allowed sites include this one; whoever has a site has those below it, too. */
export const isListed = (host: string, { allowAll, domains }: NetworkSettings): boolean =>
  allowAll || domains.some((domain) => host === domain || host.endsWith(`.${domain}`))

/** "www." is how many sites call themselves, and nothing else. */
export const siteName = (host: string): string => host.replace(/^www\.(?=.+\.)/, '')

/** The ports at which a command's text names a host. */
export const portsOf = (line: string, host: string): string[] => {
  const ports = line.split(host).slice(1).flatMap((rest) => /^\]?:(\d{1,5})/.exec(rest)?.[1] ?? [])
  return ports.length > 0 ? ports : ['80', '443']
}
