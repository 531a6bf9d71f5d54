/*
 * Asks the person in a dialog whether a connector's command may run. confirmCommand claims a flag
 * kept for the host, has confirmationDialog word the warning around the line that commandLine
 * quotes, and waits for the answer. The wait ends early when the caller gives up, the host closes
 * or five minutes pass. The flag is let go on each way out, or later requests would be refused as
 * busy.
 */
import { homedir } from 'node:os'

import type { HostMethods } from '#contract/host/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Params } from '#contract/rpc/tables.ts'

import { defineHostService, type Host } from '../host.ts'

type Command = Params<HostMethods, 'host.connectors.confirm'>

/**
 * Shorter than GUI_MS by five seconds, so this deadline passes first and is reported as a timeout.
 */
const WAIT_MS = 300_000
/** The interface closes its own dialog first. */
const GUI_MS = 305_000
/**
 * The index in `buttons`: 0 cancels and 1 approves, so each variant of the dialog has to keep that
 * order.
 */
const APPROVED = 1

/** One dialog at a time: nobody can tell two of them apart. */
const dialog = defineHostService(() => ({ isOpen: false }))

export async function confirmCommand(host: Host, command: Command, signal: AbortSignal): Promise<{ approved: boolean }> {
  const open = dialog(host)
  if (open.isOpen) throw new RpcError(RpcErrorCodes.busy, 'gui_dialog_busy')
  const deadline = AbortSignal.timeout(WAIT_MS)
  const waiting = AbortSignal.any([signal, host.closing, deadline])
  waiting.throwIfAborted()
  // No await lies between the check of isOpen and this line, so two calls can't both pass.
  open.isOpen = true
  try {
    const { response } = await host.gui('gui.confirm', { ...confirmationDialog(command, isChinese(host), process.platform), defaultId: 0, cancelId: 0 }, { timeoutMs: GUI_MS, signal: waiting })
    return { approved: response === APPROVED }
  } catch (error) {
    // While none of the three signals has fired, the failure is the dialog call's own and is
    // passed on as it is.
    if (!waiting.aborted) throw error
    throw new RpcError(deadline.aborted ? RpcErrorCodes.timeout : RpcErrorCodes.closed, 'connector_confirmation_ended')
  } finally {
    open.isOpen = false
  }
}

const isChinese = ({ shell }: Host): boolean => /^zh\b/i.test(shell.app.locale)

/** The warning, with the command as a shell would take it. */
export function confirmationDialog({ command, args, mode, networkDomains }: Command, isZh: boolean, platform: NodeJS.Platform) {
  const line = commandLine(command, args, platform)
  if (mode === 'outside_sandbox') {
    const keys = platform === 'darwin'
      ? ['你的钥匙串和各种登录凭据', 'your Keychain and saved credentials'] as const
      : ['你的密钥环和各种登录凭据', 'your keyring and saved credentials'] as const
    return isZh ? {
      buttons: ['取消', '以我的身份运行'], title: '在沙箱外运行这个 MCP（以你的身份）', message: '以你的身份在沙箱外运行这个 MCP？',
      detail: `${line}\n\n它能访问${['你所有的文件', keys[0], '任何网络', '任何程序'].join('、')}。Bot 调用它的工具时，仍按这个连接的确认方式询问并记录；随时可以在连接详情里关掉。只在你信任这个程序时继续。`,
    } : {
      buttons: ['Cancel', 'Run as me'], title: 'Run this MCP outside the sandbox (as you)', message: 'Run this MCP outside the sandbox, as you?',
      detail: `${line}\n\nIt can reach ${['all your files', keys[1], 'any network', 'any program'].join(', ')}. Every tool call a Bot makes is still checked under this connection's confirmation setting and recorded; you can turn this off in the connection details at any time. Only continue if you trust this program.`,
    }
  }
  const sites = networkDomains.length > 0 ? `: ${networkDomains.join(', ')}` : undefined
  return isZh ? {
    buttons: ['取消', '我知道它能访问整台电脑，继续'], title: '本机 MCP 不隔离运行', message: 'Windows 上这个命令没有沙箱，可以访问整台电脑。',
    detail: line + (sites ? `\n\n声明的联网范围不是 Windows 上的隔离保证${sites}` : ''),
  } : {
    buttons: ['Cancel', 'Allow access to this computer'], title: 'Local MCP runs without isolation',
    message: 'On Windows this command runs without a sandbox and can access this computer.',
    detail: line + (sites ? `\n\nDeclared network domains are not an isolation guarantee on Windows${sites}` : ''),
  }
}

export function commandLine(command: string, args: readonly string[], platform: NodeJS.Platform): string {
  const home = homedir()
  const words = [command, ...args].map((word) => {
    // With the home folder /home/ann, /home/ann/x becomes ~/x, while /home/ann2 stays, as the
    // slash is part of the test.
    const shown = platform !== 'win32' && (word === home || word.startsWith(`${home}/`)) ? `~${word.slice(home.length)}` : word
    if (/^[\w@%+=:,./\\~-]+$/.test(shown)) return shown
    // The word it's becomes 'it'\''s', or 'it''s' on Windows; an empty word fails the pattern
    // above, too, and shows as ''.
    return `'${shown.replaceAll("'", platform === 'win32' ? "''" : String.raw`'\''`)}'`
  })
  // PowerShell takes a quoted first word for a plain string unless & precedes it.
  return (platform === 'win32' ? '& ' : '') + words.join(' ')
}
