/*
 * Takes one open file from the store, has it read, and hands it to the viewer for its kind. The
 * viewer talks back through the pane object: it reports its place, its facts, and whether it got
 * the file drawn. A failed read and a failed drawing both end the measurement and reach the caller
 * through fail. What was taken at mounting stays, so another reading needs a new mount.
 */
import { type ComponentType, lazy, Suspense, useState } from 'react'

import type { PreviewKind } from '#contract/preview/kind.ts'

import { useT } from '../kit/texts.ts'
import styles from './FilePreviewPane.module.css'
import { Measurement } from './Measurement.ts'
import type { OpenFiles } from './openFiles.ts'
import { PreviewBoundary } from './PreviewBoundary.tsx'
import { usePreviewFile } from './usePreviewFile.ts'
import type { ViewerPane, ViewerProps } from './viewers/viewer.ts'

/**
 * Each viewer is loaded when it is first drawn. lazy expects a default export, so the named one is
 * wrapped.
 */
const OfficeViewer = lazy(async () => ({ default: (await import('./viewers/OfficeViewer.tsx')).OfficeViewer }))
const PdfViewer = lazy(async () => ({ default: (await import('./viewers/PdfViewer.tsx')).PdfViewer }))
const TextViewer = lazy(async () => ({ default: (await import('./viewers/TextViewer.tsx')).TextViewer }))
const CodeViewer = lazy(async () => ({ default: (await import('./viewers/CodeViewer.tsx')).CodeViewer }))
const MediaViewer = lazy(async () => ({ default: (await import('./viewers/MediaViewer.tsx')).MediaViewer }))
const ImageViewer = lazy(async () => ({ default: (await import('./viewers/ImageViewer.tsx')).ImageViewer }))

const viewers: Record<PreviewKind, ComponentType<ViewerProps>> = {
  docx: OfficeViewer, xlsx: OfficeViewer, pptx: OfficeViewer, pdf: PdfViewer, markdown: TextViewer, code: CodeViewer,
  video: MediaViewer, audio: MediaViewer, image: ImageViewer, svg: ImageViewer,
}

/** Markdown is drawn whole, which takes too long for more than this many characters. */
const MAX_MARKDOWN = 1_000_000

interface FileContentProps extends Pick<ViewerProps, 'page' | 'sheet' | 'zoom'>, Pick<ViewerPane, 'describe'> {
  files: OpenFiles
  fileKey: string
  fail: (reason: string) => void
}

/** Reads a file once and shows it. */
export function FileContent({ files, fileKey, describe, fail, ...part }: FileContentProps) {
  const t = useT()
  // Kept from the first render: the revision that loaded writes back to the store must not change
  // the one this file was asked for with.
  const [opened] = useState(() => files.get(fileKey))
  const { name, source, reading: { revision } } = opened
  const [measurement] = useState(() => new Measurement(name))
  // One object for as long as this is mounted, so viewers can rely on its identity. It keeps the
  // describe and fail of the first render.
  const [pane] = useState((): ViewerPane => ({
    // A viewer may still ask while its file is being closed.
    reading: () => (files.find(fileKey) ?? opened).reading,
    update: (change) => files.update(fileKey, change),
    describe,
    ready: () => measurement.end('ok'),
    fail: () => {
      // Does nothing after an earlier ok, but the caller still learns of the failure.
      measurement.end('render_failed')
      fail('preview_failed')
    },
  }))
  const file = usePreviewFile({
    source,
    revision,
    loaded: (loaded) => {
      measurement.read(loaded)
      files.update(fileKey, { revision: loaded.revision })
    },
    failed: (reason) => {
      measurement.end('read_failed')
      fail(reason)
    },
  })
  const loading = <p role="status" className={styles['loading']}>{t('common.loading')}</p>
  if (!file) return loading
  // Exactly 1,000,000 characters are still drawn as Markdown; one more, and the code viewer shows
  // the source text instead.
  const isLong = file.kind === 'markdown' && (file.text ?? '').length > MAX_MARKDOWN
  const Viewer = viewers[isLong ? 'code' : file.kind]
  return (
    <PreviewBoundary fail={pane.fail}>
      <Suspense fallback={loading}><Viewer {...part} name={name} file={file} pane={pane} /></Suspense>
    </PreviewBoundary>
  )
}
