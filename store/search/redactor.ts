import type { Database } from '../base/database.ts'

const maxBodyBytes = 256 * 1024

/** The text of a message as the index may hold it, or null when that can't be decided yet. */
export type SearchRedactor = (text: string) => string | null

/**
 * Every connection that writes messages needs the function, since the schema's triggers call it. Without a redactor
 * each text waits for a connection that has one.
 */
export function configureChatSearchRedactor(database: Database, redactor: SearchRedactor = () => null): void {
  database.defineFunction('veskbot_chat_search_redact', (text) => {
    if (typeof text !== 'string' || text === '' || !fits(text)) return ''
    const body = redactor(text)
    if (body === null) return null
    return fits(body) ? body.replaceAll('\0', ' ') : ''
  })
}

const fits = (text: string): boolean => Buffer.byteLength(text) <= maxBodyBytes
