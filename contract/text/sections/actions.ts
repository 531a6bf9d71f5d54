import type { Section } from '../section.ts'

/** What any screen says of what it did, or could not do. */
export const section = {
  'workspace.close': ['关闭', 'Close'],
  'workspace.more': ['显示更多', 'Show more'],
  'workspace.failed': ['没有成功，请再试一次。', 'That didn’t work. Try again.'],
  'workspace.actionUncertain': ['没有及时收到答复，请先查看是否已经完成。', 'There was no answer in time. Check first whether it went through.'],
  'workspace.createUncertain': [
    '没有及时收到答复，可能已经创建成功。请先查看列表，以免重复创建。',
    'There was no answer in time. It may have been created: check the list before you try again.',
  ],
  'workspace.deleteBotHasGroups': ['这个 Bot 还在群组里，请先把它移出群组。', 'This Bot is still in a group. Take it out of the group first.'],
  'chat.topicUnavailable': ['这段对话已经不在了。', 'This conversation is no longer there.'],
  'log.unsupported': ['这台电脑不支持这个操作。', 'This computer can’t do that.'],
  'log.actionError': ['没有成功，请再试一次。', 'That didn’t work. Try again.'],
  'log.revealFile': ['在文件夹中显示', 'Show in folder'],
  'settings.moreInfo': ['更多说明', 'More about this'],
  'errors.proxy_unavailable': ['无法连接到代理 {address}。', 'The proxy {address} can’t be reached.'],
  'errors.proxy_unavailable_no_address': ['无法连接到代理，请检查网络设置。', 'The proxy can’t be reached. Check the network settings.'],
  'errors.proxy_auth_failed': ['代理 {address} 没有接受用户名或密码。', 'The proxy {address} did not accept the user name or password.'],
  'errors.proxy_auth_failed_no_address': ['代理没有接受用户名或密码。', 'The proxy did not accept the user name or password.'],
} as const satisfies Section
