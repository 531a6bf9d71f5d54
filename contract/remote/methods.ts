/*
 * Declares the paged list of devices and the event that tells of a change. The event carries an
 * empty object, so a listener has to list the devices again to learn what changed.
 */
import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { DeviceViewSchema } from './device.ts'

const MAX_DEVICES = 100

/**
 * `partial` makes each parameter optional, so an empty object is a valid request.
 */
export const DeviceMethods = {
  'devices.list': {
    params: z
      .strictObject({
        /** The `nextAfter` of the previous page. */
        after: IdSchema,
        limit: z.int().min(1).max(MAX_DEVICES),
        includeRevoked: z.boolean(),
        includeRevocationPending: z.boolean(),
      })
      .partial(),
    result: z.strictObject({ items: z.array(DeviceViewSchema).max(MAX_DEVICES), nextAfter: IdSchema.nullable() }),
  },
} as const satisfies MethodTable

export const DeviceEvents = {
  'devices.changed': z.strictObject({}),
} as const satisfies EventTable
