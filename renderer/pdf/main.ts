/*
 * Asks the host for one job, converts it and hands back the result or the failure. The PDF code is
 * loaded only for a PDF.
 */
import { type AttachmentConverter, type ConversionJob, ConversionJobSchema } from '#contract/host/conversion.ts'

import { convertImage, drawThumbnail } from './image.ts'
import { PasswordError } from './passwordError.ts'

declare const attachmentConverter: AttachmentConverter

async function convert({ kind, params }: ConversionJob): Promise<unknown> {
  switch (kind) {
    case 'image':
      return convertImage(params)
    case 'thumbnail':
      return drawThumbnail(params)
    case 'pdf':
      return (await import('./document.ts')).readPdf(params)
  }
}

// The page does one job and is gone after it.
try {
  // Parsed inside the try, so a malformed job is also reported as failed. Only a password is given
  // as a reason.
  const job = ConversionJobSchema.parse(await attachmentConverter.request())
  attachmentConverter.finish({ ok: true, result: await convert(job) })
} catch (error) {
  attachmentConverter.finish({ ok: false, ...(error instanceof PasswordError && { reason: 'password' }) })
}
