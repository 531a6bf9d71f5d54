/*
 * Draws a Bot's figure from its shape, colour, eyes and state, or shows a picture in its place.
 * Stored names are plain data, so they pass through a lookup that puts defaults for what the
 * drawing doesn't know. The component for a Bot's record does that lookup and hands the result on
 * to the general one.
 */
import { useContext, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import styles from './Avatar.module.css'
import { type AvatarEyes, avatarEyes, avatarPaths, type AvatarShape, avatarShapes, type AvatarState } from './avatarPaths.ts'
import { keepBlinking, StillAvatars } from './blinking.ts'
import { classes } from './classes.ts'
import { type AvatarColor, botColor } from './tones.ts'

/**
 * Only names that the drawing has paths and colours for, unlike a stored look.
 */
export interface AvatarLook {
  shape: AvatarShape
  color: AvatarColor
  eyes: AvatarEyes
}

interface FrameProps {
  state?: AvatarState
  size?: number
  /** Empty beside a name that says it all. */
  label?: string
  className?: string
}

export interface AvatarProps extends FrameProps, Partial<AvatarLook> {
  /** A picture in place of the figure, as long as it loads. */
  image?: string | null
}

export function Avatar({
  image,
  shape = 'blob',
  color = 'violet',
  eyes = 'marks',
  state = 'idle',
  size = 96,
  label = 'Bot',
  className,
}: AvatarProps) {
  // Holds the address that failed rather than a flag, so a different picture is tried at once and
  // the figure stays for the broken one.
  const [failedImage, setFailedImage] = useState<string>()
  // Eyes blink in these two states only, and not below a context that keeps avatars still.
  const blinks = !useContext(StillAvatars) && (state === 'idle' || state === 'waiting')
  // The gray figure has an eye colour of its own; the other colours share one.
  const eyeColor = color === 'gray' ? 'var(--avatar-eye-gray)' : 'var(--avatar-eye)'
  const { body, filled, stroked, strokeWidth } = avatarPaths(shape, eyes, state)
  return (
    <span data-state={state} style={{ width: size, height: size }} className={classes(styles['avatar'], className)}>
      {image && image !== failedImage ? (
        <img src={image} width={size} height={size} alt={label} draggable={false} onError={() => setFailedImage(image)} />
      ) : (
        <svg viewBox="0 0 100 100" {...(label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true })}>
          {label && <title>{label}</title>}
          {color === 'ink' && <path d={body} className={styles['edge']} />}
          <path d={body} fill={`var(--avatar-${color})`} stroke={`var(--avatar-${color})`} strokeWidth={6} strokeLinejoin="round" />
          <g className={styles['eyes']} ref={blinks ? keepBlinking : undefined}>
            <path d={filled} fill={eyeColor} />
            <path d={stroked} fill="none" stroke={eyeColor} strokeWidth={strokeWidth} strokeLinecap="round" strokeLinejoin="round" />
          </g>
        </svg>
      )}
    </span>
  )
}

/** As a Bot's record keeps it: names that nobody has checked. */
export type StoredLook = Pick<Bot, 'avatarShape' | 'avatarColor' | 'avatarEyes'>

/** A stored look with each unknown name replaced; `unknown` marks the place of a Bot that isn't known. */
export function botAvatarLook(bot: StoredLook | undefined, unknown = false): AvatarLook {
  // The sleepy gray circle needs both: no Bot, and a caller that says so. A missing Bot without
  // the flag gets the ordinary defaults below.
  if (!bot && unknown) return { shape: 'circle', color: 'gray', eyes: 'sleepy' }
  return {
    shape: avatarShapes.find((shape) => shape === bot?.avatarShape) ?? 'blob',
    color: botColor(bot?.avatarColor),
    eyes: avatarEyes.find((eyes) => eyes === bot?.avatarEyes) ?? 'marks',
  }
}

type PicturedBot = StoredLook & Pick<Bot, 'name' | 'avatarImage'>

/**
 * An empty label from the caller is kept and makes the figure decoration; only a missing one falls
 * back to the Bot's name, and an empty name to "Vesk". The record's look and picture come after
 * the frame, so they can't be overridden through it.
 */
export function BotAvatar({ bot, unknown, label, ...frame }: FrameProps & { bot?: PicturedBot; unknown?: boolean }) {
  return <Avatar {...frame} {...botAvatarLook(bot, unknown)} image={bot?.avatarImage ?? null} label={label ?? (bot?.name || 'Vesk')} />
}
