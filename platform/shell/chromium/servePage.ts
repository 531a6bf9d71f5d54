/*
 * Turns files and texts into the answers that the protocol's Fetch domain takes: a status, headers
 * and a body in base64. What can't be read becomes a 404 and not an exception.
 */
import { readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'

import type { Protocol } from 'devtools-protocol'

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
}

type Response = Omit<Protocol.Fetch.FulfillRequestRequest, 'requestId'>

const respond = (extension: string, body: Buffer): Response => ({
  responseCode: 200,
  responseHeaders: [
    { name: 'Content-Type', value: types[extension] ?? 'application/octet-stream' },
    { name: 'Cache-Control', value: 'no-store' },
    { name: 'X-Content-Type-Options', value: 'nosniff' },
  ],
  body: body.toString('base64'),
})

export const serveText = (html: string): Response => respond('.html', Buffer.from(html))

/** Answers a request from a folder. An address can't leave it: URLs have no parent steps left when they are parsed. */
export async function servePage(folder: string, url: string): Promise<Response> {
  try {
    const path = decodeURIComponent(new URL(url).pathname)
    // Decoding can bring parent steps back: `/..%2Fa` is one segment to the URL parser but `/../a`
    // here. So they are looked for after it, at either kind of slash.
    if (path.split(/[/\\]/).includes('..')) return { responseCode: 404 }
    return respond(extname(path), await readFile(join(folder, path)))
  } catch {
    // A missing file, a folder and a malformed escape all end here.
    return { responseCode: 404 }
  }
}
