/**
 * The environment that every role and child gets: as it was when the process started, whatever is changed in the live
 * one later. A folder given by switch counts like one given by variable.
 */
export function entryEnvironment(env: NodeJS.ProcessEnv, argv: readonly string[]): Readonly<NodeJS.ProcessEnv> {
  const { VESKBOT_DATA_DIR_DISPLAY_PATH: _, ...copy } = env
  const flag = '--user-data-dir='
  const folder = argv.find((argument) => argument.startsWith(flag))?.slice(flag.length)
  if (!copy['VESKBOT_DATA_DIR'] && folder) copy['VESKBOT_DATA_DIR'] = folder
  return Object.freeze(copy)
}
