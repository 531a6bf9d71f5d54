import type { Section } from '../section.ts'

export const section = {
  'chat.footnotes': ['脚注', 'Notes'],
  'chat.footnoteBack': ['回到引用处 {reference}', 'Back to reference {reference}'],
  'chat.openTopicReference': ['打开这个话题', 'Open this topic'],
  'externalImage.title': ['图片', 'Image'],
  'externalImage.from': ['来自 {domain}', 'from {domain}'],
  'markdown.copyCode': ['复制代码', 'Copy code'],
  'markdown.copied': ['已复制', 'Copied'],
} as const satisfies Section
