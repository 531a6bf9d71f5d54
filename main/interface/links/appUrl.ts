import { type ShellNavigation, ShellNavigationSchema } from '#contract/app/navigation.ts'

export const APP_URL_SCHEME = 'veskbot'

const ACTIONS = ['open', 'signed-in', 'import']

/** Whether a text is a link that is ours to follow. */
export function isAppUrl(text: string): boolean {
  const url = parse(text)
  return url !== undefined && ACTIONS.includes(url.host)
}

/** The place in the window that a link leads to: an entry of the role library. Other links only bring the window forward. */
export function parseAppUrl(text: string): ShellNavigation | undefined {
  const url = parse(text)
  if (url?.host !== 'import') return undefined
  const { version, ...query } = Object.fromEntries(url.searchParams)
  // Without a version, or with an empty one, there is no such number.
  const target = { view: 'role-import', ...query, version: version?.trim() ? Number(version) : undefined }
  return ShellNavigationSchema.safeParse(target).data
}

function parse(text: string): URL | undefined {
  const url = URL.parse(text)
  return url?.protocol === `${APP_URL_SCHEME}:` ? url : undefined
}
