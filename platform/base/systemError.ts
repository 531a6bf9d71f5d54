/** What the system calls a failure, such as "ENOENT". */
export function errorCode(error: unknown): string | undefined {
  return error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : undefined
}

/** Nothing where there is no such file. */
export async function unlessMissing<T>(work: Promise<T>): Promise<T | undefined> {
  try {
    return await work
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return undefined
    throw error
  }
}

/** SQLite's own number for it, which its errors carry beside a code that all of them share. */
const SQLITE_FULL = 13

/** Whether something failed only because there is no room left, so that it may work again later. */
export function isDiskFull(error: unknown): boolean {
  const isSqliteFull = error instanceof Error && 'errcode' in error && error.errcode === SQLITE_FULL
  return isSqliteFull || ['ENOSPC', 'EDQUOT'].includes(errorCode(error) ?? '')
}
