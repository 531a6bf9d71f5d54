/*
 * Draws a file's diff as a virtual list of blocks, each of them up to 20 lines or the button row
 * of a gap. useGaps holds the unchanged lines read so far, and `cut` joins them with the hunks
 * into blocks. A click in a gap goes back through ExpandContext to `expand`, which changes the
 * states and thereby the blocks. Rows are given just their item, so the handlers and the notes
 * reach them by context.
 */
import { createContext, type CSSProperties, Fragment, type ReactNode, useContext, useMemo, useState } from 'react'

import type { DiffHunk } from '#contract/changes/diff.ts'

import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { VirtualList } from '../../kit/VirtualList.tsx'
import { grouped } from '../../wording/amounts.ts'
import type { FileVersions } from '../source/version.ts'
import { createBlocks, type DiffBlock } from './blocks.ts'
import styles from './DiffText.module.css'
import { DiffNotesContext } from './notes.ts'
import type { DiffLine } from './parseHunk.ts'
import { NEAR_LINES, useGaps } from './useGaps.ts'

const LINE_HEIGHT = 20
/**
 * A full block has 20 lines, as CHUNK in blocks.ts sets it, and is estimated at 20 × 20 = 400. The
 * two have to change together, or the list's estimate no longer fits.
 */
const CHUNK_HEIGHT = 20 * LINE_HEIGHT

const ExpandContext = createContext<(index: number, all: boolean) => void>(() => {})
const DiscardContext = createContext<DiffTextProps['discard']>(undefined)

export interface DiffTextProps {
  versions: FileVersions
  hunks: readonly DiffHunk[]
  /** Long lines go on below, and nothing has to be moved sideways. */
  wraps: boolean
  /** Takes one of the changes back. */
  discard?: ((hunk: DiffHunk) => void) | undefined
}

/** The changed lines of a text with those around them. */
export function DiffText({ versions, hunks, wraps, discard }: DiffTextProps) {
  const t = useT()
  const { states, total, expand } = useGaps(versions, hunks)
  // `outside` is given a test for whether a line is among the current blocks. Lines still folded
  // into a gap are in no block, so they count as not shown until they are expanded.
  const { outside } = useContext(DiffNotesContext)
  // createBlocks is handed over uncalled: React calls it for the first render and keeps the
  // function it returns. Its caches thus live as long as this component, and unchanged blocks stay
  // the same objects.
  const [cut] = useState(createBlocks)
  const blocks = useMemo(() => cut(hunks, states, total), [cut, hunks, states, total])
  const width = useMemo(() => longest(hunks), [hunks])
  // The numbers get room for two digits at least. While the total is unknown, the last hunk's end
  // decides: 95 with 10 lines gives 105, so three digits.
  const sizes: CSSProperties & Record<'--columns' | '--digits', string> = {
    '--columns': String(width),
    '--digits': String(Math.max(2, String(Math.max(total ?? 0, ...hunks.slice(-1).map(({ oldStart, oldLines }) => oldStart + oldLines))).length)),
  }
  return (
    <ExpandContext value={(index, all) => void expand(index, all)}>
      <DiscardContext value={discard}>
        <div data-wraps={wraps || undefined} className={styles['text']} style={sizes}>
          {outside?.((version, number) => blocks.some((block) => block.kind === 'lines' && block.lines.some((line) => line[version] === number)))}
          <VirtualList
            items={blocks}
            rowKey={({ key }) => key}
            Row={Block}
            rowText={(block) => (block.kind === 'lines' ? block.lines.map(({ text }) => text).join('\n') : '')}
            estimate={CHUNK_HEIGHT}
            label={t('changes.diff.text')}
            className={styles['list']}
          />
        </div>
      </DiscardContext>
    </ExpandContext>
  )
}

/** In columns of a monospaced face, where Chinese characters take two. */
function longest(hunks: readonly DiffHunk[]): number {
  let most = 0
  for (const { lines } of hunks) {
    for (const line of lines) {
      // A tab counts as four columns: a plus sign, a tab and one letter are 3 characters and 1 × 3
      // more, so 6. The leading sign is counted too.
      if (line.length * 2 > most) most = Math.max(most, line.length + (line.match(/[\u2E80-\uFFEF\t]/g)?.length ?? 0) * (line.includes('\t') ? 3 : 1))
    }
  }
  return most
}

function Block({ item }: { item: DiffBlock }) {
  const { beside, below } = useContext(DiffNotesContext)
  if (item.kind === 'gap') return <Gap gap={item} />
  return (
    <>
      {item.begins && <Discard hunk={item.begins} />}
      {item.lines.map((line, index) => (
        <Fragment key={index}>
          <Line line={line} beside={beside?.(line)} />
          {below?.(line)}
        </Fragment>
      ))}
    </>
  )
}

function Discard({ hunk }: { hunk: DiffHunk }) {
  const t = useT()
  const discard = useContext(DiscardContext)
  // DiffView hands over no handler unless the file is merely modified, and then no hunk has a
  // button.
  if (!discard) return null
  return (
    <div className={styles['discard']}>
      <button type="button" onClick={() => discard(hunk)}><Icon name="undo" size={12} />{t('changes.discard.hunk')}</button>
    </div>
  )
}

const elements = { add: 'ins', del: 'del', ctx: 'span', meta: 'span' } as const

function Line({ line: { kind, text, mark, old, new: newer }, beside }: { line: DiffLine; beside: ReactNode }) {
  // With the mark [4, 5] the text "a = 1" is cut into "a = ", a marked "1" and an empty rest. A
  // line without text is drawn as one space, so that its element isn't empty.
  const Text = elements[kind]
  return (
    <div data-kind={kind} data-old={old ?? ''} data-new={newer ?? ''} className={styles['line']}>
      <Text>
        {mark ? <>{text.slice(0, mark[0])}<mark>{text.slice(...mark)}</mark>{text.slice(mark[1])}</> : text || ' '}
      </Text>
      {beside}
    </div>
  )
}

function Gap({ gap: { index, hidden, state, isLast } }: { gap: Extract<DiffBlock, { kind: 'gap' }> }) {
  const t = useT()
  const expand = useContext(ExpandContext)
  // With 12 hidden lines one button offers all 12; with 50 it offers 20, and a second one offers
  // all 50. After a failure the first button names the failure and a click on it asks again.
  const name = state === 'failed' ? t('changes.diff.expandFailed')
    : hidden <= NEAR_LINES ? t('changes.diff.expand', { count: hidden })
    : t(isLast ? 'changes.diff.expandDown' : 'changes.diff.expandUp', { count: NEAR_LINES })
  return (
    <div className={styles['gap']}>
      <button type="button" aria-busy={state === 'reading' || undefined} onClick={() => expand(index, false)}>
        <Icon name="chevron" size={12} data-up={!isLast || undefined} />
        {name}
      </button>
      {hidden > NEAR_LINES && (
        <button type="button" onClick={() => expand(index, true)}>{t('changes.diff.expandAll', { count: grouped(hidden) })}</button>
      )}
    </div>
  )
}
