/*
 * Supplies the explanations for a Linux system on which the app can't isolate its processes. Most
 * causes have a plain sentence for the user and a "Details" text with the exact setting or command
 * for an administrator. The AppArmor details are put together when the module loads, from
 * instructions in each language and one profile shared by both.
 */
import type { Section } from '../section.ts'

/** Lets the AppImage at that path create the namespaces that isolate its processes. */
const appImageProfile = [
  'abi <abi/4.0>,',
  'include <tunables/global>',
  'profile vesk-bot-appimage "{appImagePath}" flags=(unconfined) {',
  '  userns,',
  '}',
].join('\n')

/**
 * The path named for saving has to be the one given to apparmor_parser, or the command would load
 * another file or none. It also differs from /etc/apparmor.d/vesk-bot, the file the installed
 * package relies on, so the two profiles don't replace each other.
 */
const remedy = {
  zh: [
    '请管理员把下面的配置另存为新文件 /etc/apparmor.d/vesk-bot-appimage，运行 sudo apparmor_parser -r /etc/apparmor.d/vesk-bot-appimage，再从原来的位置重新打开 Vesk Bot。',
    '不要覆盖已有的文件。如果这个名称已被占用，请换一个配置名称和文件路径。',
  ].join('\n'),
  en: [
    'Ask an administrator to save the profile below as the new file /etc/apparmor.d/vesk-bot-appimage and to run sudo apparmor_parser -r /etc/apparmor.d/vesk-bot-appimage. Then open Vesk Bot again from the same location.',
    'Never overwrite an existing file. If the name is taken, choose another profile name and file path.',
  ].join('\n'),
}

/**
 * 'linuxStartup.apparmorDetails' needs {appImagePath}. The profile's own braces survive fill,
 * because its pattern matches only word characters directly between braces, and here a line break
 * follows the opening one. The path stands between straight quotes, so the Chinese text gets no
 * added blank that would make the path in the profile wrong. The details for 'clone' and 'max'
 * state that the kernel setting is 0, so they hold only when that value was found.
 */
export const section = {
  'linuxStartup.title': ['Vesk Bot 无法安全启动', 'Vesk Bot can’t start safely'],
  'linuxStartup.intro': [
    'Vesk Bot 需要系统的保护功能来限制各个进程能访问的内容。',
    'Vesk Bot needs the system’s protection to limit what its processes can reach.',
  ],
  'linuxStartup.flags': [
    '启动设置关闭了必要的保护。请用默认设置重新打开。',
    'The start-up settings turned the protection off. Open Vesk Bot again with the default settings.',
  ],
  'linuxStartup.flagsDetails': [
    '请去掉关闭保护的启动参数（例如 --no-sandbox）和停用沙盒的环境变量，然后重新打开。',
    'Remove switches that turn the protection off, such as --no-sandbox, and the environment variable that disables the sandbox. Then open Vesk Bot again.',
  ],
  'linuxStartup.root': [
    '请退出管理员账户，以普通用户身份打开 Vesk Bot。',
    'Log out of the administrator account and open Vesk Bot as an ordinary user.',
  ],
  'linuxStartup.clone': [
    '这台电脑不允许普通用户使用这项保护。请让管理员查看高级说明。',
    'This computer doesn’t let ordinary users have the protection. Ask the administrator to read the advanced notes.',
  ],
  'linuxStartup.cloneDetails': [
    'kernel.unprivileged_userns_clone 为 0，普通用户无法创建隔离 Vesk Bot 进程所需的用户命名空间。',
    'kernel.unprivileged_userns_clone is 0, so ordinary users can’t create the user namespaces that isolate Vesk Bot’s processes.',
  ],
  'linuxStartup.max': [
    '这台电脑允许的隔离环境数量为零。请让管理员查看高级说明。',
    'This computer allows no isolated environments at all. Ask the administrator to read the advanced notes.',
  ],
  'linuxStartup.maxDetails': [
    'user.max_user_namespaces 为 0，无法创建用户命名空间。',
    'user.max_user_namespaces is 0, so no user namespace can be created.',
  ],
  'linuxStartup.apparmor': ['AppArmor 的设置可能阻止了 Vesk Bot 启动。', 'AppArmor’s settings may keep Vesk Bot from starting.'],
  'linuxStartup.apparmorDetails': [`${remedy.zh}\n\n${appImageProfile}`, `${remedy.en}\n\n${appImageProfile}`],
  'linuxStartup.apparmorDeb': [
    '随安装包提供的安全配置可能没有生效。',
    'The security profile that came with the package may not be in effect.',
  ],
  'linuxStartup.apparmorDebDetails': [
    '请管理员运行 sudo apparmor_parser -r /etc/apparmor.d/vesk-bot。如果没有这个文件，请安装 AppArmor，重新安装 Vesk Bot 后再打开。',
    'Ask an administrator to run sudo apparmor_parser -r /etc/apparmor.d/vesk-bot. If that file is missing, install AppArmor, reinstall Vesk Bot and open it again.',
  ],
  'linuxStartup.useDeb': [
    '在 Ubuntu 24.04 或更高版本上，官网提供的 .deb 安装包自带所需的安全配置。',
    'On Ubuntu 24.04 or newer, the .deb package from the website brings the security profile.',
  ],
  'linuxStartup.runtime': [
    '保护功能没有启动。请以普通用户身份登录桌面后重新打开；如果仍然不行，请联系管理员。',
    'The protection did not start. Log in to the desktop as an ordinary user and open Vesk Bot again, or ask the administrator.',
  ],
  'linuxStartup.advanced': ['高级说明', 'Advanced notes'],
  'linuxStartup.close': ['关闭', 'Close'],
} as const satisfies Section
