import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

export const PAGE = 200
const AT_ONCE = 4

/** The result of a call, or nothing from a brain that does not offer the method. */
export async function optional<Result>(call: Promise<Result>): Promise<Result | undefined> {
  try {
    return await call
  } catch (error) {
    const { methodNotFound, unsupported } = RpcErrorCodes
    if (error instanceof RpcError && (error.code === methodNotFound || error.code === unsupported)) return undefined
    throw error
  }
}

/** Reads a list to its end. A page that is not there is given too, as the last. */
export async function* pages<Page extends readonly { id: string }[] | undefined>(
  read: (before: { before?: string }) => Promise<Page>,
): AsyncGenerator<Page, void> {
  let before: string | undefined
  for (;;) {
    const page = await read(before === undefined ? {} : { before })
    yield page
    const last = page?.at(-1)?.id
    if (!page || page.length < PAGE || last === undefined || last === before) return
    before = last
  }
}

/** Searches a few owners at a time; the first of the list wins, not the quickest. */
export async function firstFound<Owner, Found>(
  owners: readonly Owner[],
  signal: AbortSignal,
  search: (owner: Owner) => Promise<Found | undefined>,
): Promise<Found | undefined> {
  for (let start = 0; start < owners.length; start += AT_ONCE) {
    signal.throwIfAborted()
    const results = await Promise.all(owners.slice(start, start + AT_ONCE).map(search))
    signal.throwIfAborted()
    const found = results.find((result) => result !== undefined)
    if (found !== undefined) return found
  }
  return undefined
}
