import { lstat, realpath } from 'node:fs/promises'
import { join } from 'node:path'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

/** A Bot's own file in one of its folders. No link on the way may lead elsewhere. */
export async function storedFile(dataDir: string, botId: string, folder: readonly string[], file: string): Promise<string> {
  const path = join(await realpath(dataDir), 'bots', botId, ...folder, file)
  const isOwn = await realpath(path) === path && (await lstat(path)).isFile()
  if (!isOwn) throw invalidAttachment()
  return path
}

export const invalidAttachment = (): RpcError => new RpcError(RpcErrorCodes.attachmentInvalid, 'attachment_invalid')
