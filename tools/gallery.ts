import { join } from 'node:path'
import { pathToFileURL } from 'node:url'

import react from '@vitejs/plugin-react'
import { createServer, type ViteDevServer } from 'vite'

import { generate } from './generate.ts'
import { root } from './run.ts'

/** Serves the pages from their sources, the gallery among them; it is no part of what is built. */
export async function serveGallery(): Promise<ViteDevServer> {
  generate()
  const server = await createServer({
    root: join(root, 'renderer'),
    configFile: false,
    logLevel: 'warn',
    cacheDir: join(root, '.cache', 'gallery'),
    plugins: [react()],
    server: { host: '127.0.0.1', port: 5199 },
  })
  return server.listen()
}

export const galleryAddress = (server: ViteDevServer): string => new URL('gallery/', server.resolvedUrls?.local[0]).href

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const server = await serveGallery()
  process.stdout.write(`${galleryAddress(server)}\n`)
}
