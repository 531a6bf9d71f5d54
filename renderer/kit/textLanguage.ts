const SAMPLE = 200

/**
 * As what a text that people or Bots wrote is marked, whatever language the interface has: quotes and dots then come
 * from the right face, and a screen reader takes the right voice.
 */
export function textLanguage(text: string): 'zh' | '' {
  const sample = text.slice(0, SAMPLE)
  const chinese = sample.match(/\p{Script=Han}/gu)?.length ?? 0
  // A Chinese character says as much as a few letters. Japanese has its own between them.
  const others = sample.match(/[\p{Script=Latin}\p{Script=Cyrillic}]/gu)?.length ?? 0
  return chinese * 4 > others && !/[\p{Script=Hiragana}\p{Script=Katakana}]/u.test(sample) ? 'zh' : ''
}
