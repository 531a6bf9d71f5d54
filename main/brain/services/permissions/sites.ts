import type { NetworkSettings } from '#contract/permissions/network.ts'

/** Whether the allowed sites include this one; whoever has a site has those below it, too. */
export const isListed = (host: string, { allowAll, domains }: NetworkSettings): boolean =>
  allowAll || domains.some((domain) => host === domain || host.endsWith(`.${domain}`))

/** "www." is how many sites call themselves, and nothing else. */
export const siteName = (host: string): string => host.replace(/^www\.(?=.+\.)/, '')
