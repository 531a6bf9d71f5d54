/*
 * Shows the work of one Bot in full, or all Bots as a row of faces that opens up under the
 * pointer. Arrows and wheel turn to another item by changing the remembered key, from which each
 * render finds the place again. Opening an item and each change of the element's size go out
 * through the same act callback.
 */
import { type MouseEvent, useEffect, useRef, useState, type WheelEvent } from 'react'

import type { IslandAction, IslandItem, IslandView } from '#contract/desktop/island.ts'

import { Avatar, botAvatarLook } from '../kit/Avatar.tsx'
import { classes } from '../kit/classes.ts'
import { Icon } from '../kit/Icon.tsx'
import styles from './Island.module.css'

export interface IslandProps {
  view: IslandView
  act: (action: IslandAction) => void
}

const WHEEL_STEP = 60
const FLIP_GAP_MS = 250
const GESTURE_GAP_MS = 200

/** What the Bots do, one at a time or all faces in a row. */
export function Island({ view, act }: IslandProps) {
  const { mode, items, labels } = view
  // A key and not an index, so the shown item stays the same when the list is reordered.
  const [currentKey, setCurrentKey] = useState<string>()
  const [hovered, setHovered] = useState(false)
  // Kept in a ref, since a wheel event that doesn't turn the item needs no render.
  const wheel = useRef({ sum: 0, at: 0, flippedAt: 0 })
  // No key yet, or one whose item is gone, gives -1 from the search and so the first place.
  const place = Math.max(0, items.findIndex(({ key }) => key === currentKey))
  const current = items[place] ?? items[0]

  function flip(step: 1 | -1): void {
    // Adding the length keeps the remainder from going below zero: of three items, one step back
    // from place 0 is (0 - 1 + 3) % 3 = 2.
    setCurrentKey(items[(place + step + items.length) % items.length]?.key)
  }

  function onWheel({ deltaY, deltaMode, ctrlKey, timeStamp }: WheelEvent): void {
    // A wheel event with ctrlKey is a zoom, also when it comes from a pinch on a touchpad.
    if (ctrlKey || items.length < 2 || deltaY === 0) return
    const gesture = wheel.current
    // A pause of 200 ms or a change of direction starts a new gesture, so leftovers of an earlier
    // one don't count toward the next turn.
    if (timeStamp - gesture.at >= GESTURE_GAP_MS || Math.sign(deltaY) !== Math.sign(gesture.sum)) gesture.sum = 0
    gesture.at = timeStamp
    // Brings lines and pages to pixels. An event of 3 lines adds 48, which is short of 60; a
    // second one within the gesture makes 96 and turns the item. A single page is enough by
    // itself.
    gesture.sum += deltaY * (deltaMode === 0 ? 1 : deltaMode === 1 ? 16 : WHEEL_STEP)
    // Events inside the 250 ms after a turn still add to the sum, so a gesture that goes on can
    // turn again as soon as the gap is over.
    if (Math.abs(gesture.sum) < WHEEL_STEP || timeStamp - gesture.flippedAt < FLIP_GAP_MS) return
    flip(gesture.sum > 0 ? 1 : -1)
    // The sum starts from zero after a turn, so one large event moves by one item and not by
    // several.
    wheel.current = { sum: 0, at: timeStamp, flippedAt: timeStamp }
  }

  const isFull = mode === 'full' || hovered
  return (
    <div
      ref={(element) => (element ? reportSize(element, act) : undefined)}
      className={classes(styles['pill'], isFull ? styles['full'] : undefined)}
      onPointerMove={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
      onWheel={onWheel}
    >
      <button type="button" title={current.open} className={styles['work']} onClick={() => act({ kind: 'open', key: current.key })}>
        {isFull ? (
          <>
            <Face item={current} />
            <span key={current.key} className={styles['details']}>
              <b>{current.name}</b> · {current.text}
              {current.runner && <span className={styles['quiet']}> · {current.runner}</span>}
            </span>
            <Elapsed since={current.startedAt} labels={labels} />
          </>
        ) : (
          <>
            {items.map((item) => <Face key={item.key} item={item} />)}
            <span className={styles['dot']} />
            <span className={styles['quiet']}>{withCount(labels.working, items.length)}</span>
          </>
        )}
      </button>
      {isFull && items.length > 1 && (
        <span className={styles['nav']}>
          <Arrow label={labels.previous} onClick={() => flip(-1)} up />
          <Arrow label={labels.next} onClick={() => flip(1)} />
          <span className={styles['quiet']}>{place + 1}/{items.length}</span>
        </span>
      )}
    </div>
  )
}

function Face({ item: { avatar: { shape, color, eyes, image } } }: { item: IslandItem }) {
  const look = botAvatarLook({ avatarShape: shape, avatarColor: color, avatarEyes: eyes })
  return <Avatar {...look} image={image} size={26} label="" state="working" />
}

function Arrow({ label, up = false, onClick }: { label: string; up?: boolean; onClick: () => void }) {
  const press = (event: MouseEvent): void => {
    event.stopPropagation()
    onClick()
  }
  return (
    <button type="button" aria-label={label} title={label} className={classes(styles['arrow'], up ? styles['up'] : undefined)} onClick={press}>
      <Icon name="chevron" size={14} />
    </button>
  )
}

function Elapsed({ since, labels }: { since: number; labels: IslandView['labels'] }) {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  // A start that lies ahead of this clock counts as zero seconds.
  const seconds = Math.max(0, Math.floor((now - since) / 1000))
  // Whole units, rounded down: 59 seconds stay seconds, 360 become 6 minutes, and 7300 become 2
  // hours.
  const text =
    seconds < 60 ? withCount(labels.seconds, seconds)
    : seconds < 3600 ? withCount(labels.minutes, Math.floor(seconds / 60))
    : withCount(labels.hours, Math.floor(seconds / 3600))
  return <span className={classes(styles['quiet'], styles['time'])}>{text}</span>
}

/**
 * Fills in the first placeholder; a template without one comes back as it is.
 */
const withCount = (template: string, count: number): string => template.replace('{count}', String(count))

/** The window shows no more of the page than this. */
function reportSize(element: Element, act: IslandProps['act']): () => void {
  // The size last sent, so that a change of less than a whole pixel isn't reported again.
  let last = ''
  const observer = new ResizeObserver(() => {
    const { width, height } = element.getBoundingClientRect()
    // Rounded up, so that a fraction of a pixel isn't cut off at the edge: 519.2 becomes 520.
    const size = { width: Math.ceil(width), height: Math.ceil(height) }
    // An element that isn't laid out measures zero, which is no size for a window.
    if (size.width === 0 || size.height === 0 || `${size.width}x${size.height}` === last) return
    last = `${size.width}x${size.height}`
    act({ kind: 'size', ...size })
  })
  observer.observe(element)
  // React calls this when the element goes or the ref is replaced, and the observer stops with it.
  return () => observer.disconnect()
}
