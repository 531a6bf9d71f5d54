/*
 * Exposes a converter that fetches its work over a channel named by a start argument, and sends
 * the outcome back over the same name with `:result` added.
 */
import { CONVERSION_CHANNEL_ARG } from '#contract/desktop/channels.ts'
import type { AttachmentConverter } from '#contract/host/conversion.ts'
import type { ShellBridge } from '#platform/shell/bridge/types.ts'

declare const shellBridge: ShellBridge

const channel = shellBridge.argv.find((argument) => argument.startsWith(CONVERSION_CHANNEL_ARG))?.slice(CONVERSION_CHANNEL_ARG.length) ?? ''

const converter: AttachmentConverter = {
  request: () => shellBridge.request(channel),
  finish: (answer) => shellBridge.send(`${channel}:result`, answer),
}
shellBridge.expose('attachmentConverter', converter)
