/*
 * Supplies the texts for image generation that was declined, failed or timed out. areas.ts also
 * builds a Chinese table from this section alone, in which keys of other sections can't be found.
 */
import type { Section } from '../section.ts'

/**
 * Some codes have two texts: 'media.error.image_timeout' is a short label, while
 * 'errors.image_timeout' explains the wait and who decides on the charge. A new code may need
 * both. The 5 minutes are fixed in the two languages and have to follow the actual time limit.
 * 'media.error.replacementApprovalDeclined' is for a second model after another was tried. The
 * plain 'approvalDeclined' says that nothing was requested, which would be untrue in that case.
 */
export const section = {
  'media.multi.failureGeneric': ['生成未完成，详情见日志', 'The image was not finished. The log has the details.'],
  'media.error.approvalDeclined': [
    '你拒绝了这次付费生成请求，没有发出生成请求。',
    'You declined to pay for this image, so nothing was requested.',
  ],
  'media.error.replacementApprovalDeclined': [
    '此前已尝试使用另一模型。你拒绝了这次用替代模型付费生成图片的请求，因此这次没有向它发送请求。',
    'Another model had been tried before. You declined to pay for the image with this one, so nothing was requested from it.',
  ],
  'media.error.permission_denied': [
    '未能完成这次图片请求。可查看操作记录。',
    'This image could not be made. The activity log tells more.',
  ],
  'media.error.auth_failed': ['图片服务没有接受密钥。', 'The image service did not accept the key.'],
  'media.error.billing': ['图片服务的账户余额不足。', 'The account of the image service has no credit left.'],
  'media.error.network': ['无法连接到图片服务。', 'The image service could not be reached.'],
  'media.error.rate_limited': ['请求太频繁，请稍后再试。', 'Too many requests. Wait a moment.'],
  'media.error.quota_exhausted': ['图片服务的额度已用完。', 'The image service’s quota is used up.'],
  'media.error.provider_error': ['图片服务出错了。', 'The image service had a problem.'],
  'media.error.provider_overloaded': ['图片服务现在很忙。', 'The image service is busy.'],
  'media.error.provider_rejected': ['图片服务没有接受这个要求。', 'The image service did not accept the request.'],
  'media.error.aborted': ['已停止', 'Stopped'],
  'media.error.image_timeout': ['等待图片超时', 'The image took too long'],
  'media.error.image_url_unavailable': ['无法下载生成的图片。', 'The finished image could not be downloaded.'],
  'media.error.image_unsupported': ['这个模型做不到。', 'This model can’t do that.'],
  'media.error.no_model': ['还没有可用的图片模型。', 'There is no image model to use yet.'],
  'errors.image_timeout': [
    '图片服务 5 分钟没有返回，已停止等待。本次是否收费以服务商为准。',
    'The image service gave no answer for 5 minutes, so nobody waits for it any longer. Its provider decides whether the attempt is charged.',
  ],
  'errors.image_url_unavailable': [
    '图片服务返回了一个图片链接，但无法下载或不是有效图片。本次是否收费以服务商为准。',
    'The image service sent a link that can’t be downloaded or holds no image. Its provider decides whether the attempt is charged.',
  ],
  'errors.image_unsupported': ['这个模型不能处理图片。', 'This model can’t work with images.'],
} as const satisfies Section
