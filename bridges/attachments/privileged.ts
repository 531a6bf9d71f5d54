import type { AttachmentConverter } from '#contract/host/conversion.ts'
import type { ShellBridge } from '#platform/shell/bridge/types.ts'

declare const shellBridge: ShellBridge

const flag = '--attachment-channel='
const channel = shellBridge.argv.find((argument) => argument.startsWith(flag))?.slice(flag.length) ?? ''

const converter: AttachmentConverter = {
  request: () => shellBridge.request(channel),
  finish: (answer) => shellBridge.send(`${channel}:result`, answer),
}
shellBridge.expose('attachmentConverter', converter)
