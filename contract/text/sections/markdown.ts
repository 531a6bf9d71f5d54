/*
 * Supplies the texts for rendered messages: footnotes, images from elsewhere, attachments and code
 * blocks.
 */
import type { Section } from '../section.ts'

/**
 * “查看{name}” has no blank of its own: "photo.png" gives “查看 photo.png”, while a Chinese file name
 * follows directly. “来自 {domain}” already contains one, so fill adds none.
 */
export const section = {
  'chat.footnotes': ['脚注', 'Notes'],
  'chat.footnoteBack': ['回到引用处 {reference}', 'Back to reference {reference}'],
  'chat.openTopicReference': ['打开这个话题', 'Open this topic'],
  'externalImage.title': ['图片', 'Image'],
  'externalImage.from': ['来自 {domain}', 'from {domain}'],
  'externalImage.load': ['加载图片', 'Load image'],
  'externalImage.denied': ['不允许加载', 'Not allowed'],
  'externalImage.network': ['没有收到图片，请稍后再试。', 'The image did not arrive. Try again later.'],
  'externalImage.not_image': ['这个地址没有图片。', 'There is no image at this address.'],
  'externalImage.too_large': ['图片太大，无法在这里显示。', 'The image is too large to show here.'],
  'attachments.view': ['查看{name}', 'View {name}'],
  'markdown.copyCode': ['复制代码', 'Copy code'],
  'markdown.copied': ['已复制', 'Copied'],
} as const satisfies Section
