/*
 * Builds a connected pair of peers, gives one side handlers with made-up content and returns the
 * other for the example messages to call. Pictures are drawn on a canvas from the attachment's id,
 * and files are answered with a fixed drawing or sound. The log, the command states and the
 * receipt are computed from the request or constant.
 */
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import type { BrainPeer } from '../base/rpc.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { exampleReceipt } from './receipts/exampleReceipt.ts'

const DRAWING =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 120 60" width="240" height="120"><rect x="4" y="14" width="44" height="32" rx="6" fill="#cde"/><path d="M48 30h24m-6-5 6 5-6 5" fill="none" stroke="#468" stroke-width="2"/><circle cx="94" cy="30" r="18" fill="#dec"/></svg>'
/** A sound file of one sample. */
const SILENCE = 'RIFF\x25\0\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0\x40\x1f\0\0\x40\x1f\0\0\x01\0\x08\0data\x01\0\0\0\x80'

/** Answers what the example messages ask for. */
export function exampleBrain(): BrainPeer {
  const [peer, brain] = connectedPeers(Methods, Events)
  // The last two characters of the id must be digits, as they are the seed: an id ending in 07
  // gives 7.
  const draw = ({ id }: { id: string }) => ({ type: 'image', mimeType: 'image/jpeg', data: drawSunset(Number(id.slice(-2))) }) as const
  brain.handle('chat.attachmentPreview', draw)
  brain.handle('chat.attachment', draw)
  brain.handle('runs.readLog', () => {
    // The counts run between 1 and 11, beginning 1, 8, 4.
    const text = Array.from({ length: 60 }, (_, index) => ` ✓ test/part-${index + 1}.test.ts (${(index * 7) % 11 + 1} tests)`).join('\n')
    return { text, offset: 0, nextOffset: null, totalBytes: text.length, truncated: false }
  })
  brain.handle('preview.read', (request) => {
    // Not every request names an attachment, hence the check for the field before its ending is
    // read.
    const isDrawing = 'attachmentId' in request && request.attachmentId.endsWith('830')
    // btoa takes one byte per character, so both texts must stay below U+0100.
    return { kind: isDrawing ? 'svg' : 'audio', revision: '0'.repeat(64), data: btoa(isDrawing ? DRAWING : SILENCE) }
  })
  brain.handle('foregroundCommands.get', (command) => ({ ...command, active: true, available: true }))
  brain.handle('foregroundCommands.promote', (command) => {
    brain.emit('foregroundCommands.changed', { ...command, active: false, available: false })
    return { ok: true }
  })
  // The message id is the run id with its last three characters replaced by 099.
  brain.handle('runs.receipt', ({ runId }) => ({ ...exampleReceipt, runId, messageId: `${runId.slice(0, -3)}099` }))
  return peer
}

function drawSunset(seed: number): string {
  const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 420 })
  const pen = canvas.getContext('2d')
  if (!pen) return ''
  const sky = pen.createLinearGradient(0, 0, 0, 420)
  // Seed 12 gives 804, which wraps to hue 84 at the top; the bottom, 60 further on, gets 144.
  sky.addColorStop(0, `hsl(${(seed * 67) % 360} 60% 45%)`)
  sky.addColorStop(1, `hsl(${(seed * 67 + 60) % 360} 80% 75%)`)
  pen.fillStyle = sky
  pen.fillRect(0, 0, 640, 420)
  pen.fillStyle = '#ffffffcc'
  // Seven radians is more than a full turn, so the circle closes.
  pen.arc(420, 150, 46, 0, 7)
  pen.fill()
  // Callers expect bare base64, so the prefix up to the comma is cut off.
  return canvas.toDataURL('image/jpeg').split(',')[1] ?? ''
}
