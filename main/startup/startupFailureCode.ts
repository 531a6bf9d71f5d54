/** The identifier that a failed start carries as its message: all that may be logged of it, for the rest may hold a path. */
export function startupFailureCode(error: unknown): string {
  return error instanceof Error && /^[a-z0-9_]{1,80}$/.test(error.message) ? error.message : 'unexpected'
}
