import { truncateMiddle } from '#platform/agent/context.ts'
import type { ImagePart, TextPart } from '#platform/models/message.ts'

import { results } from '../../words/results.ts'
import { defineExtension } from '../extension.ts'
import { toolResultImages } from './toolResultImages.ts'

/** Lets nothing into a session that the model must not read or has no room for. */
export const extensions = defineExtension((api, { store }) => {
  api.on('tool_result', async ({ result, run: { model, signal } }) => {
    const texts = result.content.filter((part): part is TextPart => part.type === 'text').map(({ text }) => text)
    const images = result.content.filter((part): part is ImagePart => part.type === 'image')
    // A token has hardly fewer than three characters, so this much still leaves room to work with it.
    const text = truncateMiddle(redactedToolText(texts.join('\n'), store.redact), model.contextWindow)
    const content = [...(text || images.length === 0 ? [{ type: 'text' as const, text }] : []), ...(await toolResultImages(images, model, signal))]
    return { result: { ...result, content } }
  })
})

/** The masked text, with a note where a mask could be taken for what the original says. */
export function redactedToolText(text: string, redact: (text: string) => string): string {
  const redacted = redact(text)
  return redacted !== text || /\[REDACTED\]|\[密钥 [^\]]+\]/.test(redacted) ? `${redacted}\n${results.redacted}` : redacted
}
