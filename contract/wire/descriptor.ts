import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { AbsolutePathSchema } from '../common/path.ts'

/** The longest socket path that every system takes, in bytes of UTF-8. */
export const SOCKET_PATH_MAX_BYTES = 100
export const RUNTIME_FOLDER = 'background-runtime'
export const SOCKET_NAME = 'owner.sock'
/** The longest data folder, in bytes, below which the owner's socket still fits. */
export const DATA_DIR_SOCKET_BUDGET_BYTES = SOCKET_PATH_MAX_BYTES - `/${RUNTIME_FOLDER}/${SOCKET_NAME}`.length

export const PROTOCOL = 1
export const protocolSchema = z.literal(PROTOCOL)

/** Proves to the owner that a client could read its private descriptor. */
export const tokenSchema = z.string().regex(/^[\da-f]{64}$/)

/** Where an owner listens on Windows. */
export const BackgroundLoopbackEndpointSchema = z
  .string()
  .regex(/^tcp:127\.0\.0\.1:[1-9]\d{3,4}$/)
  .refine((endpoint) => {
    const port = Number(endpoint.slice(endpoint.lastIndexOf(':') + 1))
    return port >= 1_024 && port <= 65_535
  })

/** Where and how clients reach a running owner. */
export const BackgroundDescriptorSchema = z.strictObject({
  protocol: protocolSchema,
  /** New for every run of an owner. */
  instance: z.uuid(),
  version: z.string().min(1).check(maxLength(100)),
  endpoint: z.union([BackgroundLoopbackEndpointSchema, AbsolutePathSchema.check(maxLength(240))]),
  token: tokenSchema,
  pid: z.int().positive(),
  /** The owner's brain, while there is one. */
  utilityPid: z.int().positive().nullable(),
})
export type BackgroundDescriptor = z.infer<typeof BackgroundDescriptorSchema>
