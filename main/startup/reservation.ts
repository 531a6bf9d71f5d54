import { randomBytes, randomUUID } from 'node:crypto'
import { type FileHandle, chmod, link, lstat, open, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'

import { type BackgroundDescriptor, BackgroundDescriptorSchema } from '#contract/wire/descriptor.ts'
import { writePrivateFile } from '#platform/base/privateFile.ts'
import { createSerialQueue } from '#platform/base/serialQueue.ts'
import { errorCode, unlessMissing } from '#platform/base/systemError.ts'

import { brainLives } from './brainLock.ts'
import { DESCRIPTOR_NAME, findDescriptor } from './descriptor.ts'
import { isOwn, runtimeFolder, secureDirectory, socketPath } from './runtimeFolder.ts'

/** An owner's claim on its data folder, and the record by which clients find it. */
export interface DescriptorReservation {
  /** With the process id of the brain as it was last published. */
  readonly descriptor: BackgroundDescriptor
  /** Publishes the brain's process id: nobody may take this folder over while that process runs. */
  utility(pid: number): Promise<void>
  /** Takes the id back when that very process has exited. */
  clearUtility(exitedPid: number): Promise<void>
  /** To be called when the owner listens. */
  socketPrivate(): Promise<void>
  /** Gives the folder free for the next owner. May be tried again when it failed. */
  release(): Promise<void>
}

export interface ReservationOptions {
  dataDir: string
  version: string
  /** Whether this process holds the single-instance lock of the folder, without which no stale claim is taken over. */
  writerLock?: boolean
  signal?: AbortSignal
}

const CLAIM_NAME = 'owner.lock'

export async function reserveDescriptor(options: ReservationOptions): Promise<DescriptorReservation> {
  options.signal?.throwIfAborted()
  // Before anything is created in a folder that no owner can serve.
  const endpoint = socketPath(await runtimeFolder(options.dataDir))
  const folder = await secureDirectory(options.dataDir)
  const path = join(folder, DESCRIPTOR_NAME)
  const claimPath = join(folder, CLAIM_NAME)
  const claim = await openClaim(folder, options)
  try {
    await removeSocket(endpoint)
    const descriptor = BackgroundDescriptorSchema.parse({
      protocol: 1,
      instance: randomUUID(),
      version: options.version,
      endpoint,
      token: randomBytes(32).toString('hex'),
      pid: process.pid,
      utilityPid: null,
    })
    await claim.writeFile(JSON.stringify(descriptor))
    await claim.sync()
    // The second name appears with the whole content, and not at all when another owner has published.
    await link(claimPath, path)
    return new Reservation(options.dataDir, folder, descriptor)
  } catch (error) {
    await rm(claimPath, { force: true })
    throw error
  } finally {
    await claim.close()
  }
}

async function openClaim(folder: string, { dataDir, writerLock = false }: ReservationOptions): Promise<FileHandle> {
  const create = (): Promise<FileHandle> => open(join(folder, CLAIM_NAME), 'wx', 0o600)
  try {
    return await create()
  } catch (error) {
    if (errorCode(error) !== 'EEXIST' || !writerLock || !(await isStale(dataDir, folder))) throw error
  }
  await rm(join(folder, DESCRIPTOR_NAME), { force: true })
  await rm(join(folder, CLAIM_NAME))
  return create()
}

/**
 * For the holder of the folder's lock, beside whom no owner runs: whether the brain of the one before has ended, too. What
 * that one has written says nothing about it, for a crash may have damaged it, and its process ids may belong to others.
 */
async function isStale(dataDir: string, folder: string): Promise<boolean> {
  const status = await lstat(join(folder, CLAIM_NAME))
  return status.isFile() && isOwn(status) && !brainLives(dataDir)
}

const sameOwner = (a: BackgroundDescriptor, b: BackgroundDescriptor): boolean =>
  (['instance', 'pid', 'version', 'endpoint', 'token'] as const).every((field) => a[field] === b[field])

async function readClaim(folder: string): Promise<BackgroundDescriptor> {
  return BackgroundDescriptorSchema.parse(JSON.parse(await readFile(join(folder, CLAIM_NAME), 'utf8')))
}

/** A killed owner leaves its socket's name behind, on which nobody could listen again. */
async function removeSocket(path: string): Promise<void> {
  const status = await unlessMissing(lstat(path))
  if (!status) return
  if (!status.isSocket() || !isOwn(status)) throw new Error('background_runtime_permissions')
  await rm(path)
}

class Reservation implements DescriptorReservation {
  readonly #dataDir: string
  readonly #folder: string
  #descriptor: BackgroundDescriptor
  readonly #inOrder = createSerialQueue()
  #release: Promise<void> | undefined

  constructor(dataDir: string, folder: string, descriptor: BackgroundDescriptor) {
    this.#dataDir = dataDir
    this.#folder = folder
    this.#descriptor = descriptor
  }

  get descriptor(): BackgroundDescriptor {
    return this.#descriptor
  }

  utility(pid: number): Promise<void> {
    return this.#inOrder(() => this.#publish(pid))
  }

  clearUtility(exitedPid: number): Promise<void> {
    return this.#inOrder(async () => {
      if (this.#descriptor.utilityPid === exitedPid) await this.#publish(null)
    })
  }

  async socketPrivate(): Promise<void> {
    await chmod(this.#descriptor.endpoint, 0o600)
  }

  release(): Promise<void> {
    this.#release ??= this.#inOrder(() => this.#removeFiles()).finally(() => {
      this.#release = undefined
    })
    return this.#release
  }

  async #publish(utilityPid: number | null): Promise<void> {
    const published = await findDescriptor(this.#dataDir)
    const descriptor = { ...this.#descriptor, utilityPid }
    // A record that somebody has removed names no brain any more.
    if (published || utilityPid !== null) {
      if (published?.instance !== descriptor.instance || published.utilityPid !== this.#descriptor.utilityPid) changed()
      await writePrivateFile(join(this.#folder, DESCRIPTOR_NAME), JSON.stringify(descriptor))
    }
    this.#descriptor = descriptor
  }

  /** What is gone already, removed by an earlier try or by hand, must not keep the owner from ending. */
  async #removeFiles(): Promise<void> {
    const published = await findDescriptor(this.#dataDir)
    const claimed = await unlessMissing(readClaim(this.#folder))
    if (published && published.instance !== this.#descriptor.instance) changed()
    if (claimed && !sameOwner(claimed, this.#descriptor)) changed()
    await rm(join(this.#folder, DESCRIPTOR_NAME), { force: true })
    await rm(join(this.#folder, CLAIM_NAME), { force: true })
  }
}

function changed(): never {
  throw new Error('background_owner_changed')
}
