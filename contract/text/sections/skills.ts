/*
 * Tells the person, in Chinese or English, why the text of a skill can't be accepted, with
 * separate texts for the front matter, name, description, parameters and body.
 */
import type { Section } from '../section.ts'

/**
 * The limits of 80 characters, 1,024 characters and 256 KB are part of the sentences, not
 * placeholders, so a changed limit has to be written into both languages. params_invalid names two
 * causes in one text, a repeated name and one that is too long.
 */
export const section = {
  'skills.editor.issue.front_matter': ['文件开头缺少名称和说明。', 'The text has to begin with a name and a description.'],
  'skills.editor.issue.name_missing': ['请填写名称。', 'Enter a name.'],
  'skills.editor.issue.name_too_long': ['名称最多 80 个字符。', 'The name can have up to 80 characters.'],
  'skills.editor.issue.name_invalid': ['名称中有无法使用的字符。', 'The name has characters that can’t be used.'],
  'skills.editor.issue.description_missing': ['请填写说明。', 'Enter a description.'],
  'skills.editor.issue.description_too_long': ['说明最多 1024 个字符。', 'The description can have up to 1,024 characters.'],
  'skills.editor.issue.description_invalid': ['说明中有无法使用的字符。', 'The description has characters that can’t be used.'],
  'skills.editor.issue.params_invalid': ['参数有误，请检查名称是否重复或过长。', 'Check the parameters: a name is used twice or is too long.'],
  'skills.editor.issue.body_missing': ['请填写内容。', 'Enter the instructions.'],
  'skills.editor.issue.body_too_large': ['内容太长，最多 256 KB。', 'The instructions can have up to 256 KB.'],
  'skills.editor.issue.body_invalid': ['内容中有无法使用的字符。', 'The instructions have characters that can’t be used.'],
} as const satisfies Section
