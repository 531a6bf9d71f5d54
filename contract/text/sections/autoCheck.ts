import type { Section } from '../section.ts'

/** Which commands check a folder after a Bot changed code in it. */
export const section = {
  'autoCheck.menuTitle': ['自动检查', 'Automatic checks'],
  'autoCheck.folderHome': ['{name}的文件夹', '{name}’s own folder'],
  'autoCheck.folderUnavailable': ['现在找不到这个文件夹。', 'The folder can’t be found right now.'],
  'autoCheck.folderUnknown': ['还没有检查命令。改动代码后，{name}会提出建议。', 'There are no commands yet. {name} will propose some after changing code.'],
  'autoCheck.folderSkipped': ['这个文件夹不检查。', 'This folder isn’t checked.'],
  'autoCheck.shared': ['对所有在这个文件夹中工作的对话都有效。', 'This holds for every conversation that works in this folder.'],
  'autoCheck.commandsLabel': ['检查命令，每行一条', 'Commands, one a line'],
  'autoCheck.commandsInvalid': ['请输入一到三条命令，每行一条。', 'Enter one to three commands, one a line.'],
  'autoCheck.savesOnBlur': ['离开输入框时保存。', 'Saved when you leave the field.'],
  'autoCheck.failed': ['没有保存，请再试一次。', 'That was not saved. Try again.'],
  'autoCheck.set': ['设置命令', 'Set commands'],
  'autoCheck.edit': ['修改', 'Edit'],
  'autoCheck.clear': ['重新建议', 'New proposal'],
  'autoCheck.skip': ['不检查', 'Don’t check'],
  'autoCheck.cancel': ['取消', 'Cancel'],

  'autoCheck.proposal.title': ['{name}想这样检查代码', '{name} would check code like this'],
  'autoCheck.proposal.folder': ['文件夹：{folder}', 'In {folder}'],
  'autoCheck.proposal.intro': ['以后每次改动代码，都会运行这些命令；没有通过时，Bot 会修改。', 'They run after each change to the code. What fails goes back to the Bot.'],
  'autoCheck.proposal.accept': ['使用这些命令', 'Use these commands'],
  'autoCheck.proposal.decline': ['不检查', 'Don’t check'],
  'autoCheck.proposal.accepted': ['已采用', 'In use'],
  'autoCheck.proposal.declined': ['不检查', 'Not checked'],
  'autoCheck.proposal.closed': ['这个建议已经失效。', 'This proposal is no longer open.'],
} as const satisfies Section
