import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { plainText } from '../common/text.ts'

/** The largest message of an editor, in bytes of its JSON text: room for the images of one prompt. */
export const ACP_MAX_FRAME = 32 * 1024 * 1024
export const ACP_MAX_CONNECTIONS = 4

const label = (limit: number) => z.string().trim().min(1).check(maxLength(limit)).refine(plainText)

/** The editor behind a connection, as it names itself. */
export const AcpClientSchema = z.strictObject({ name: label(120), version: label(100) })
export type AcpClient = z.infer<typeof AcpClientSchema>

export const AcpErrorSchema = z.enum(['acp_busy', 'version_mismatch', 'app_quit', 'attach_unsupported_platform'])
export type AcpError = z.infer<typeof AcpErrorSchema>
