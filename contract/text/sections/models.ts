/*
 * Supplies the texts for model properties, service regions and the connection of a model service.
 */
import type { Section } from '../section.ts'

/**
 * Product names such as "ChatGPT" stand twice because a Section demands both languages, even when
 * they agree. 'models.unknownPrice' and 'network.unknown' are lower-case in English, so they read
 * as part of a line and not as a sentence. Further "network." keys live in network.ts, so a new
 * one has to be compared with both sections: a key may appear just once in the dictionary.
 */
export const section = {
  'models.addedByUser': ['由你添加', 'Added by you'],
  'models.contextWindow': ['上下文 {count}', '{count} context'],
  'models.images': ['可读图片', 'Reads images'],
  'models.reasoning': ['可深入思考', 'Thinks'],
  'models.unknownPrice': ['价格未知', 'price unknown'],
  'models.keyInvalid': ['这个密钥没有通过验证，请检查后重试。', 'The key was not accepted. Check it and try again.'],
  'models.noSecretStore': [
    '这台电脑没有可用的系统密钥环，无法安全保存密钥。',
    'This computer has no keyring to keep the key safe.',
  ],
  'models.secretStoreTemporary': ['系统密钥环暂时没有响应，请稍后再试。', 'The system’s keyring is not responding. Try again in a moment.'],
  'models.region.global': ['全球', 'Global'],
  'models.region.china': ['中国', 'China'],
  'models.region.individual': ['个人版', 'Individual'],
  'models.region.individualChina': ['个人版（中国）', 'Individual, China'],
  'models.region.europe': ['欧洲', 'Europe'],
  'models.region.singapore': ['新加坡', 'Singapore'],
  'chatgpt.title': ['ChatGPT', 'ChatGPT'],
  'chatgpt.codex.title': ['ChatGPT Codex', 'ChatGPT Codex'],
  'setup.noModels': ['这个服务没有可用的模型。', 'This service offers no models.'],
  'setup.disconnected': ['连接中断了，请再试一次。', 'The connection was lost. Try again.'],
  'setup.failed': ['没有成功，请再试一次。', 'That didn’t work. Try again.'],
  'network.invalid': ['请输入以 http:// 或 https:// 开头的代理地址。', 'Enter a proxy address that starts with http:// or https://.'],
  'network.unknown': ['未知地址', 'an unknown address'],
} as const satisfies Section
