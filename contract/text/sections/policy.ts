import type { Section } from '../section.ts'

/** Why something was allowed, refused or asked about. */
export const section = {
  'policy.axis.category': ['这类操作的权限', 'The permission for this kind of action'],
  'policy.axis.level': ['权限级别', 'The permission level'],
  'policy.axis.boundary': ['操作所在的位置', 'Where the action happens'],
  'policy.axis.danger': ['操作可能有风险', 'The action may be risky'],
  'policy.axis.grant': ['你之前的许可', 'What you allowed before'],
  'policy.axis.connector': ['应用连接的权限', 'The permission of the connected app'],
  'policy.axis.secret': ['使用了密钥', 'A secret is used'],
  'policy.axis.yolo': ['自动允许已开启', 'Automatic approval is on'],
  'policy.axis.intrinsic': ['这个操作本身的规定', 'A rule of the action itself'],
  'policy.level': ['{source}：{level}', '{source}: {level}'],
  'policy.level.always': ['始终允许', 'always allowed'],
  'policy.level.ask': ['先询问', 'ask first'],
  'policy.level.never': ['从不允许', 'never allowed'],
  'policy.source.default': ['默认设置', 'default'],
  'policy.source.bot': ['Bot 的设置', 'the Bot’s setting'],
  'policy.source.group': ['群组的设置', 'the group’s setting'],
  'policy.source.routine': ['例行任务的设置', 'the routine’s setting'],
  'policy.reason.execution_check_failed': ['执行前的检查没有通过', 'A check before the step failed'],
} as const satisfies Section
