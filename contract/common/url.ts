import * as z from 'zod'

/** A page of the web. */
export const WebUrlSchema = z.url({ protocol: /^https?$/ })

/** A link that the application may show or open. */
export const download = z
  .url({ protocol: /^https$/, abort: true })
  .max(2_000)
  .refine((link) => {
    const { username, password } = new URL(link)
    return username === '' && password === ''
  })
