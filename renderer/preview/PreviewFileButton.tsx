import { previewKind } from '#contract/preview/kind.ts'

import { IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import { useFilePreviewLink } from './link.ts'

export interface PreviewFileButtonProps {
  runId: string
  /** As it is named among the run's changes. */
  path: string
  displayPath: string
}

/** Shows a file that a run changed as it is now. */
export function PreviewFileButton({ runId, path, displayPath }: PreviewFileButtonProps) {
  const t = useT()
  const open = useFilePreviewLink()
  const name = displayPath.slice(displayPath.lastIndexOf('/') + 1)
  if (!open || !previewKind(name)) return null
  const label = t('preview.openFile', { name })
  return (
    <IconButton variant="ghost" label={label} title={label} onClick={() => open({ name, source: { runId, path } })}>
      <Icon name="eye" size={14} />
    </IconButton>
  )
}
