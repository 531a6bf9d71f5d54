import type { Section } from '../section.ts'

export const section = {
  'media.multi.failureGeneric': ['生成未完成，详情见日志', 'The image was not finished. The log has the details.'],
  'media.error.approvalDeclined': ['你没有同意生成这张图片。', 'You declined this image.'],
  'media.error.replacementApprovalDeclined': ['你没有同意换用其他模型。', 'You declined the other model.'],
  'media.error.permission_denied': ['没有生成图片的权限。', 'Making images is not allowed.'],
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
    '图片服务 5 分钟内没有答复。是否收费由服务提供方决定。',
    'The image service gave no answer for 5 minutes. Its provider decides whether the attempt is charged.',
  ],
  'errors.image_url_unavailable': ['无法下载生成的图片，请再试一次。', 'The finished image could not be downloaded. Try again.'],
  'errors.image_unsupported': ['这个模型不能处理图片。', 'This model can’t work with images.'],
} as const satisfies Section
