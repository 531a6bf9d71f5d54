/*
 * Lets both forms of the provider offer dialog be opened from buttons with made-up data. The
 * preview held in `shown` decides which form appears, and closing sets it back to undefined, which
 * takes the dialog away.
 */
import { useState } from 'react'

import type { ProviderImportPreview } from '#contract/providers/import.ts'

import { Exhibit, Exhibition } from '../gallery/Exhibit.tsx'
import { Button } from '../kit/Button.tsx'
import { Dialog } from './provider-import.dialog.tsx'

export function OfferedModels() {
  const [shown, setShown] = useState<ProviderImportPreview>()
  return (
    <Exhibition>
      <Exhibit name="Offers of a model">
        <Button id="offer" variant="secondary" onClick={() => setShown(offer)}>offer</Button>
        <Button id="refusal" variant="secondary" onClick={() => setShown({ status: 'refused', name: 'Model Shelf' })}>refusal</Button>
      </Exhibit>
      {shown && <Dialog state={shown} close={() => setShown(undefined)} />}
    </Exhibition>
  )
}

/**
 * The index becomes the last digit of each id, which keeps the ids distinct. A fourth name would
 * fall back to the shape 'blob' and the colour 'blue'.
 */
const bots = (['Vesk', 'Ann', 'A Bot with a rather long name'] as const).map((name, index) => ({
  id: `1f0e9b5c-7a64-4f0e-8a3d-2b5c6d7e8f9${index}`,
  name,
  avatarShape: ['blob', 'circle', 'square'][index] ?? 'blob',
  avatarColor: ['violet', 'teal', 'orange'][index] ?? 'blue',
  avatarEyes: 'marks',
}))

/**
 * Selects the first two of three Bots, so that pressed and unpressed buttons are seen side by
 * side.
 */
const offer: ProviderImportPreview = {
  status: 'review',
  id: '1f0e9b5c-7a64-4f0e-8a3d-2b5c6d7e8f00',
  name: 'Model Shelf',
  baseUrl: 'https://models.example.com/v1',
  api: 'openai-completions',
  model: 'large-instruct-2',
  scope: 'default',
  hasKey: true,
  bots,
  initiallySelected: bots.slice(0, 2).map(({ id }) => id),
}
