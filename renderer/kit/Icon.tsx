import { createElement, type SVGProps } from 'react'

import { outlines } from './outlines.ts'

export type IconName = keyof typeof outlines

/** For names that come from elsewhere. */
export const isIconName = (name: string): name is IconName => Object.hasOwn(outlines, name)

export interface IconProps extends SVGProps<SVGSVGElement> {
  name: IconName
  size?: number
}

/** Decoration beside a text or in a named control, so it is never read out. */
export function Icon({ name, size = 18, ...rest }: IconProps) {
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
      {isIconName(name) && outlines[name].map(([tag, attributes], index) => createElement(tag, { key: index, ...attributes }))}
    </svg>
  )
}
