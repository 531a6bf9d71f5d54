import type { TurnFile } from '#contract/changes/turn.ts'
import { previewKind } from '#contract/preview/kind.ts'

import { IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import { useFilePreviewLink } from './link.ts'

/** Shows a file that a run changed as it is now. */
export function PreviewFileButton({ runId, file: { path, displayPath, kind } }: { runId: string; file: TurnFile }) {
  const t = useT()
  const open = useFilePreviewLink()
  const name = displayPath.slice(displayPath.lastIndexOf('/') + 1)
  if (!open || kind === 'delete' || !previewKind(name)) return null
  const label = t('preview.openFile', { name })
  return (
    <IconButton variant="ghost" label={label} title={label} onClick={() => open({ name, source: { runId, path } })}>
      <Icon name="eye" size={14} />
    </IconButton>
  )
}
