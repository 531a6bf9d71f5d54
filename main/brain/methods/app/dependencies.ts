/*
 * Lists the shipped third-party packages from the npm lock file, which is loaded when the list is
 * asked for.
 */
import type { ThirdPartyDependency } from '#contract/app/profile.ts'

/** The components that the program ships, without those that only build and test it. */
export async function listDependencies(): Promise<ThirdPartyDependency[]> {
  const { default: lock } = await import('../../../../package-lock.json', { with: { type: 'json' } })
  const packages: Readonly<Record<string, LockedPackage>> = lock.packages
  const shipped = Object.entries(packages).flatMap(([path, { version, license, dev }]) => {
    const name = path.split('node_modules/').at(-1)
    return name && version && !dev ? [{ name, version, license: license ?? 'See its package' }] : []
  })
  return shipped.sort((a, b) => a.name.localeCompare(b.name, 'en'))
}

interface LockedPackage {
  readonly version?: string
  readonly license?: string
  readonly dev?: boolean
}
