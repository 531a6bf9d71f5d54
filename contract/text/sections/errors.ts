/*
 * Supplies the general explanations of failures, keyed mostly by an error code after "errors.".
 */
import type { Section } from '../section.ts'

/**
 * A key joined from "errors." and a code at run time is just a string until hasText narrows it to
 * TextKey, so renaming an entry here can lose a text without a type error. Other sections hold
 * "errors." keys too, the proxy ones in actions.ts and the image ones in media.ts, and a key may
 * stand in only one of them. The limit of 100,000 characters is written into both languages rather
 * than filled in, so it has to change together with the limit it describes.
 */
export const section = {
  'errors.genericFailure': ['出了点问题，请再试一次。', 'Something went wrong. Please try again.'],
  'errors.message_too_long': ['消息太长了，最多 100,000 个字符。', 'The message is too long. It can have up to 100,000 characters.'],
  'errors.disk_full': ['磁盘已满，没有保存。请腾出一些空间后再试。', 'The disk is full, so nothing was saved. Free some space and try again.'],
  'errors.no_model': ['还没有可用的模型。', 'There is no model to use yet.'],
  'errors.auth_failed': ['这个密钥没有通过验证，请检查后重试。', 'The key was not accepted. Check it and try again.'],
  'errors.billing': ['这个账户的余额不足。', 'The account has no credit left.'],
  'errors.network': ['无法连接到模型服务，请检查网络或地址。', 'The model service could not be reached. Check the network or the address.'],
  'errors.rate_limited': ['请求太频繁，请稍后再试。', 'Too many requests. Please wait a moment.'],
  'errors.quota_exhausted': ['这个账户的额度已用完。', 'The account has used up its quota.'],
  'errors.provider_error': ['模型服务出错了，请稍后再试。', 'The model service had a problem. Please try again later.'],
  'errors.provider_overloaded': ['模型服务现在很忙，请稍后再试。', 'The model service is busy. Please try again later.'],
  'errors.provider_rejected': ['模型服务没有接受这次请求。', 'The model service did not accept the request.'],
  'errors.output_limit': ['回复太长，在中途结束了。', 'The reply was too long and ended early.'],
  'errors.context_overflow': ['这段对话太长，模型读不完。', 'The conversation is too long for the model.'],
  'errors.address_invalid': ['请输入以 http:// 或 https:// 开头的完整地址。', 'Enter a full address that starts with http:// or https://.'],
  'errors.secrets_unavailable': [
    '这台电脑没有可用的系统密钥环，无法安全保存密钥。不需要密钥的服务仍然可以连接。',
    'This computer has no keyring to keep the key safe. Services without a key still work.',
  ],
} as const satisfies Section
