/*
 * Supplies the texts for choosing or describing a role for a new Bot, for the role categories and
 * for a creation that fails.
 */
import type { Section } from '../section.ts'

/**
 * Some entries are parts of others. The lower-case English of 'builtin.role.defaultLabel' fits
 * into "Works with {model}", and 'builtin.permissionLine' joins a category and a level. Its
 * Chinese colon is not a Han character, so fill adds no blank beside it, even next to a Latin
 * word. The last part of a category key may hold a hyphen, as in 'product-design'. Where such a
 * key is put together from data, hasText tells whether there is a text for it.
 */
export const section = {
  'builtin.role.search': ['搜索角色', 'Search roles'],
  'builtin.role.none': ['没有找到“{name}”', 'Nothing found for “{name}”'],
  'builtin.role.loadFailed': ['无法读取角色。', 'The roles could not be read.'],
  'builtin.role.custom': ['自己描述一个', 'Describe your own'],
  'builtin.role.back': ['返回', 'Back'],
  'builtin.role.name': ['名称', 'Name'],
  'builtin.role.extra': ['它还需要知道什么？', 'What else should it know?'],
  'builtin.role.extraHint': ['可以不填，例如：我们用 TypeScript，代码在“项目”文件夹里', 'Optional, for example: we use TypeScript, and the code is in the folder “Projects”'],
  'builtin.role.permissions': ['权限', 'Permissions'],
  'builtin.role.noPermissions': ['和其他 Bot 一样', 'The same as other Bots'],
  'builtin.role.permissionsNote': ['以后可以在它的面板里更改。', 'You can change them in its panel at any time.'],
  'builtin.role.norms': ['它怎么工作', 'How it works'],
  'builtin.role.model': ['使用 {model}', 'Works with {model}'],
  'builtin.role.defaultLabel': ['默认模型', 'the default model'],
  'builtin.role.noModel': ['还没有设置默认模型，创建后可以为它选择一个。', 'There is no default model yet. You can choose one for it afterwards.'],
  'builtin.permissionLine': ['{category}：{level}', '{category}: {level}'],
  'builtin.permission.sandboxedCommand': ['隔离运行，不用询问', 'without asking, isolated'],

  'builtin.category.label': ['类别', 'Categories'],
  'builtin.category.all': ['全部', 'All'],
  'builtin.category.engineering': ['软件', 'Software'],
  'builtin.category.product-design': ['产品与设计', 'Product and design'],
  'builtin.category.data-research': ['数据与研究', 'Data and research'],
  'builtin.category.content': ['写作', 'Writing'],
  'builtin.category.office': ['办公', 'Office'],
  'builtin.category.general': ['生活与学习', 'Life and learning'],

  'builtin.error.busy': ['现在正忙，请稍后再试。', 'This can’t be done right now. Try again in a moment.'],
  'builtin.error.limit': ['一次不能创建这么多 Bot。', 'These are too many Bots to make at once.'],
  'builtin.error.failed': ['没能创建。请再试一次。', 'That didn’t work. Try again.'],
} as const satisfies Section
