import type { SVGProps } from 'react'

/** One outline each, in a box of 24 by 24. */
const outlines = {
  back: 'M19 12H5M11 6L5 12L11 18',
  check: 'M5 12.5L10 17.5L19 7',
  chevronRight: 'M9 6L15 12L9 18',
  key: 'M14.5 13.5A4.5 4.5 0 1 0 10.6 11.2L4 17.8V20H7V18H9V16H11L13.2 13.8M15.5 8.5H15.51',
  laptop: 'M6 5H18A1 1 0 0 1 19 6V15H5V6A1 1 0 0 1 6 5ZM3 19H21L19 15H5Z',
  search: 'M11 18A7 7 0 1 0 11 4A7 7 0 0 0 11 18ZM16 16L20.5 20.5',
  send: 'M12 19V5M6 11L12 5L18 11',
  server: 'M5 4H19A1 1 0 0 1 20 5V10H4V5A1 1 0 0 1 5 4ZM4 14H20V19A1 1 0 0 1 19 20H5A1 1 0 0 1 4 19ZM8 7H8.01M8 17H8.01',
  stop: 'M8 7H16A1 1 0 0 1 17 8V16A1 1 0 0 1 16 17H8A1 1 0 0 1 7 16V8A1 1 0 0 1 8 7Z',
} as const

export type IconName = keyof typeof outlines

export function Icon({ name, size = 18, ...rest }: { name: IconName; size?: number } & SVGProps<SVGSVGElement>) {
  return (
    <svg
      viewBox="0 0 24 24"
      width={size}
      height={size}
      fill="none"
      stroke="currentColor"
      strokeWidth={1.7}
      strokeLinecap="round"
      strokeLinejoin="round"
      {...rest}
      aria-hidden
      focusable={false}
    >
      <path d={outlines[name]} />
    </svg>
  )
}
