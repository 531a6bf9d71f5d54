import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import type { CommandOrigin } from './command.ts'
import { CommandLog } from './commandLog.ts'
import { newLogFile } from './logFiles.ts'

/** Keeps what a tool has found, so that its step can show it as long as the logs of the run are there. */
export async function keepOutput(brain: Brain, origin: Pick<CommandOrigin, 'botId' | 'runId' | 'toolCallId'>, output: string): Promise<void> {
  const failed = (error: unknown): void => logFault(brain, { module: 'run', event: 'output_not_kept', runId: origin.runId }, error)
  try {
    const log = await CommandLog.create(newLogFile(brain.dataDir, origin), failed)
    log.add(output)
    await log.close()
  } catch (error) {
    failed(error)
  }
}
