/*
 * Closes the set of reasons a desktop step can fail with; the type is inferred from the schema, so
 * parsing and type checking accept the same codes.
 */
import * as z from 'zod'

/** Why a step on the desktop failed. */
export const ComputerFailureCodeSchema = z.enum([
  'grant_invalid',
  'grant_expired',
  'app_not_granted',
  'app_blocked',
  'coordinates_not_allowed',
  'needs_foreground',
  'screen_locked',
  'secure_field',
  'secure_scan_incomplete',
  'stale_element',
  'stale_screenshot',
  'target_moved',
  'app_not_running',
  'window_not_found',
  'permission_missing',
  'unsupported',
  'timeout',
  'cancelled',
  'driver_error',
])
export type ComputerFailureCode = z.infer<typeof ComputerFailureCodeSchema>
