import { parseOrigin } from '#contract/permissions/site.ts'

/** A site as people name it. */
export const siteLabel = (site: string): string => parseOrigin(site)?.host ?? site
