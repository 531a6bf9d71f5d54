/*
 * Compares the program's file work with plain operations on the same disk: reading and writing one
 * file through LocalFiles, then noticing changes in a large tree. Everything happens in one
 * temporary folder, which is removed even if a measurement fails. The single file comes first, so
 * the tree does not exist yet while it is measured.
 */
import { execFile } from 'node:child_process'
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'

import { Versions } from '#main/brain/services/checkpoints/versions.ts'
import { LocalFiles } from '#main/brain/services/workplace/localFiles.ts'
import { noLeave } from '#main/brain/tools/wants.ts'
import { writePrivateFile } from '#platform/base/privateFile.ts'
import type { FileVersion } from '#platform/files/changeFile.ts'
import { openObserving } from '#platform/files/observe.ts'

import { type Ratio, sideBySide, timed } from './ratio.ts'

const TEXT = 'a line of text\n'.repeat(200)
const FOLDERS = 400
const FILES_EACH = 50

/** What a Bot's work on files costs beside the bare operations. */
export async function measure(): Promise<Ratio[]> {
  const folder = await mkdtemp(join(tmpdir(), 'files-bench-'))
  try {
    return [...(await oneFile(folder)), await manyFiles(join(folder, 'many'))]
  } finally {
    await rm(folder, { recursive: true })
  }
}

async function oneFile(folder: string): Promise<Ratio[]> {
  const versions = new Versions(folder)
  // A version that is undefined or has no bytes is skipped, so nothing is stored for it.
  const save = async (version: FileVersion | undefined): Promise<unknown> => version?.bytes && versions.save({ botId: 'bot', runId: 'run' }, version.bytes)
  const files = new LocalFiles({
    leave: { ...noLeave, path: async (name) => join(folder, name) },
    signal: new AbortController().signal,
    seen: new Map(),
    notes: join(folder, 'unfinished'),
    // Waiting for both saves puts their cost into the measured write. The function handed back has
    // nothing to do here.
    keep: async ({ before, after }) => {
      await Promise.all([save(before), save(after)])
      return () => {}
    },
  })
  const file = join(folder, 'file')
  // The file has to exist before the first round, which begins with a read.
  await writeFile(file, TEXT)
  // The number grows with each write, so the texts end in 0, 1, 2 and so on, and no write repeats
  // the one before.
  let count = 0
  return [
    { name: 'A Bot reads a file / the same without its tool', ...(await sideBySide(200, () => timed(() => files.readFile({ path: 'file' })), () => timed(() => readFile(file, 'utf8')))) },
    {
      name: 'A Bot writes a file, its versions kept / one safe write',
      ...(await sideBySide(50, () => timed(() => files.writeFile({ path: 'file', content: TEXT + count++ })), () => timed(() => writePrivateFile(join(folder, 'other'), TEXT)))),
    },
  ]
}

/** Both looks together, of which a command waits only for the first. */
async function manyFiles(folder: string): Promise<Ratio> {
  for (let index = 0; index < FOLDERS; index++) {
    await mkdir(join(folder, String(index)), { recursive: true })
    // Files are written one folder at a time, so no more than 50 writes are under way at once; 400
    // folders make 20,000 files.
    await Promise.all(Array.from({ length: FILES_EACH }, (_, file) => writeFile(join(folder, String(index), String(file)), '')))
  }
  await using observing = openObserving()
  const ours = async (): Promise<void> => {
    await observing.call('begin', { id: 'run', folders: [folder], named: [], startsAt: Infinity })
    await observing.call('end', { id: 'run' })
  }
  // No file here is newer than the year 2100, so find has to visit the whole tree and prints
  // nothing.
  const found = await sideBySide(10, () => timed(ours), () => timed(() => promisify(execFile)('find', [folder, '-newermt', '2100-01-01'])))
  return { name: `What a command changed among ${FOLDERS * FILES_EACH} files / one search`, ...found }
}
