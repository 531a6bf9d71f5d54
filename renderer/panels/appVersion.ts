/** The build's version goes on after a colon with what tells builds of one version apart. */
export const appVersion = (version: string): string => version.split(':', 1)[0] ?? ''
