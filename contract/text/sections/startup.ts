/*
 * Holds what is shown while the app connects or starts, in Chinese and English.
 */
import type { Section } from '../section.ts'

/**
 * The step texts fit into {step}, which is why the English ones begin in lower case: "Starting:
 * checking the network".
 */
export const section = {
  'startup.cached': ['上次的界面', 'Your last view'],
  'startup.connecting': ['正在连接', 'Connecting'],
  'startup.connectingPhase': ['正在连接：{step}', 'Connecting: {step}'],
  'startup.startingPhase': ['正在启动：{step}', 'Starting: {step}'],
  'startup.refreshing': ['正在更新', 'Updating'],
  'startup.readonly': ['现在只能查看', 'View only for now'],
  'startup.step.recovery': ['读取数据', 'reading your data'],
  'startup.step.network': ['检查网络', 'checking the network'],
  'startup.step.capabilities': ['准备功能', 'preparing features'],
  'startup.step.services': ['开启服务', 'starting services'],
} as const satisfies Section
