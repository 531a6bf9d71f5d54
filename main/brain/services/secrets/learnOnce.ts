/** A key ring that is locked isn't asked again for each run. */
const RETRY_MS = 30_000

/** Reads once; what could not be read is tried again a while later. */
export function learnOnce(read: () => Promise<boolean>): () => Promise<boolean> {
  let latest: Promise<boolean> | undefined
  let readAt = 0
  return async () => {
    if (latest && ((await latest) || performance.now() - readAt < RETRY_MS)) return latest
    latest = read().finally(() => (readAt = performance.now()))
    return latest
  }
}
