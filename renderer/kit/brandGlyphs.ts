/** Filled marks of outside parties, in a box of 24 by 24. */
export const brandGlyphs = {
  deepseek:
    'M2 10.2C4.6 7.4 8.4 6.6 12 8C14.2 8.9 15.8 10.6 17.4 11.3C18.6 11.8 19.6 11.3 20 10.2C18.8 9.4 18 8 18.1 6.4C19.2 6.4 20.1 6.9 20.7 7.7C21.3 6.9 22.1 6.5 23 6.6C23.2 8.2 22.7 9.6 21.7 10.5C21.9 14.9 18.4 18.8 13.4 18.8C7.2 18.8 2.4 15.4 2 10.2ZM7.4 11.2A1.1 1.1 0 1 0 7.4 13.4A1.1 1.1 0 1 0 7.4 11.2Z',
} as const

export type Brand = keyof typeof brandGlyphs
