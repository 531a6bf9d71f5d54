import type { Section } from '../section.ts'

/** The panel about one Bot. */
export const section = {
  'panel.open': ['资料与权限', 'Profile and permissions'],
  'panel.close': ['关闭', 'Close'],
  'panel.details': ['资料', 'Profile'],
  'panel.permissions': ['权限', 'Permissions'],
  'panel.permissionsNote': ['没有单独设置的，都与全局权限相同。', 'Follows your general permissions wherever it has no setting of its own.'],
  'panel.editAvatar': ['更换头像', 'Change the picture'],
  'panel.description': ['简介', 'Description'],
  'panel.addDescription': ['它是做什么的？', 'What is it for?'],
  'panel.answersWith': ['回复使用', 'Answers with'],
  'panel.modelMissing': ['没有可用的模型。', 'There is no model that can answer.'],
  'workspace.nameRequired': ['名称不能为空。', 'A Bot needs a name.'],
  'workspace.modelUnavailable': ['{model}（不可用）', '{model} (not available)'],
  'workspace.avatar': ['头像', 'Picture'],
  'workspace.shape': ['形状', 'Shape'],
  'workspace.color': ['颜色', 'Colour'],
  'workspace.eyes': ['眼睛', 'Eyes'],
} as const satisfies Section
