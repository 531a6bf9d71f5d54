/*
 * Holds the words for what commands may do: whether they reach the network, which ones run outside
 * the isolation, and why isolation is absent. Each entry is a pair with the Chinese text first and
 * the English one second. The network texts come in a plain, a Windows and an Unknown set because
 * the off state means something else in each: a ban, a question before the command runs, or a
 * limit that may not hold.
 */
import type { Section } from '../section.ts'

/**
 * The satisfies clause checks the entries against Section, while as const keeps the keys and texts
 * as literal types. networkOn and networkOnUnknown carry the same words, so a new wording for one
 * has to be repeated in the other.
 */
export const section = {
  'panel.overridden': ['单独设置', 'Own setting'],
  'panel.restore': ['恢复默认', 'Use default'],
  'panel.restoreNamed': ['“{name}”恢复默认', 'Use default for {name}'],

  'permissions.networkOn': ['命令可以访问网络。', 'Commands can use the network.'],
  'permissions.networkOff': ['命令不能访问网络。', 'Commands can’t use the network.'],
  'permissions.networkOnWindows': ['在 Windows 上，命令可以访问网络。', 'On Windows, commands can use the network.'],
  'permissions.networkOffWindows': [
    '在 Windows 上无法限制命令访问网络，因此运行前会先询问你。',
    'Windows can’t keep commands off the network, so you are asked before they run.',
  ],
  'permissions.networkOnUnknown': ['命令可以访问网络。', 'Commands can use the network.'],
  'permissions.networkOffUnknown': [
    '在这个系统上可能无法限制命令访问网络。',
    'This system may not be able to keep commands off the network.',
  ],
  'permissions.sandboxAutoOutside': ['由系统添加，在保护范围外运行', 'Added automatically, runs without isolation'],
  'permissions.sandboxUserOutside': ['由你允许，在保护范围外运行', 'Allowed by you, runs without isolation'],
  'permissions.sandboxUserOutsidePaused': [
    '由你允许；严格隔离开启时不会生效',
    'Allowed by you; has no effect while strict isolation is on',
  ],

  'isolation.reason.windows_unisolated': [
    'Windows 上的命令没有隔离运行，因此每次都会先询问你。',
    'Commands are not isolated on Windows, so you are asked each time.',
  ],
  'isolation.reason.windows_unisolated_consented': [
    'Windows 上的命令没有隔离运行，你已同意这样做。',
    'Commands are not isolated on Windows, as you agreed.',
  ],
  'isolation.reason.acp_editor_terminal_unisolated': [
    '命令在编辑器的终端里运行，没有隔离。',
    'Commands run in the editor’s terminal, without isolation.',
  ],
  'isolation.reason.linux_bubblewrap_missing': [
    '缺少隔离命令所需的 bubblewrap，请用系统的软件包管理器安装。',
    'Isolating commands needs bubblewrap. Install it with your system’s package manager.',
  ],
  'isolation.reason.linux_socat_missing': [
    '缺少隔离命令所需的 socat，请用系统的软件包管理器安装。',
    'Isolating commands needs socat. Install it with your system’s package manager.',
  ],
  'isolation.reason.linux_userns_restricted': [
    '系统设置不允许隔离命令，请联系这台电脑的管理员。',
    'The system’s settings don’t allow commands to be isolated. Ask this computer’s administrator.',
  ],
  'commandProtection.checkFailed': ['无法确认命令是否隔离运行。', 'It is not clear whether commands are isolated.'],
} as const satisfies Section
