/*
 * Asks the publisher's folder for its release manifest and turns the reply into a status. A
 * missing feed and a refused request are answered as statuses, whereas a network failure, a
 * timeout, an overlong body or a malformed manifest rejects the promise.
 */
import { type AppUpdateResult, isNewerRelease, releaseBuild, UpdateManifestSchema } from '#contract/app/release.ts'

export interface UpdateCheck {
  /** The publisher's HTTPS folder, where there is a publisher. */
  feed: string | undefined
  currentVersion: string
  signal: AbortSignal
}

const TIMEOUT_MS = 20_000
const MAX_MANIFEST = 200_000

/** Whether there is a newer release, and where this computer downloads it. */
export async function checkUpdates({ feed, currentVersion, signal }: UpdateCheck): Promise<AppUpdateResult> {
  if (!feed) return { status: 'unavailable', currentVersion }
  // Without the closing slash `URL` would replace the last segment, and a feed ending in
  // `/releases` would lead to `/release.json`.
  const address = new URL('release.json', feed.endsWith('/') ? feed : `${feed}/`)
  // The signal covers reading the body too, so 20 seconds bound the whole exchange.
  const answer = await fetch(address, { signal: AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]) })
  // A release whose files are still on their way.
  if (answer.status === 404) return { status: 'not_ready', currentVersion }
  if (!answer.ok) return { status: 'unavailable', currentVersion }
  const { version, downloads } = UpdateManifestSchema.parse(JSON.parse(await readShort(answer)))
  if (!isNewerRelease(version, currentVersion)) return { status: 'current', currentVersion, version }
  const build = releaseBuild(process.platform, process.arch)
  const url = build && downloads[build]
  return url ? { status: 'available', currentVersion, version, url } : { status: 'no_download', currentVersion, version }
}

/**
 * Counts bytes as they arrive, so a body over 200,000 bytes is given up early. Decoding waits
 * until the parts are joined, since a character may be split between two of them.
 */
async function readShort({ body }: Response): Promise<string> {
  const parts: Uint8Array[] = []
  let length = 0
  for await (const part of body ?? []) {
    length += part.length
    if (length > MAX_MANIFEST) throw new Error('release_feed_too_long')
    parts.push(part)
  }
  return Buffer.concat(parts).toString()
}
