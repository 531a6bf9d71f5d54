/** What stands in a tool's result where the model must not or can't see something. */
export const results = {
  redacted: '内容已按密钥规则隐藏；隐藏标记不代表原文件的字面内容。 / Content is hidden by secret-redaction rules; masking markers do not establish the original file\'s literal content.',
  unknownFormat: '[image omitted: unsupported format / 已省略图片：格式不支持]',
  noImages: '[image omitted: model does not accept image input / 已省略图片：模型不支持图片输入]',
  tooManyImages: '[image omitted: image context budget / 已省略图片：超出图片上下文预算]',
}
