/** Keeps a log line that nobody reads any more from ending the process: the console may be gone before we are. */
export function guardConsoleStreams(streams: readonly (NodeJS.WriteStream | undefined)[] = [process.stdout, process.stderr]): void {
  for (const stream of streams) {
    if (stream && stream.listenerCount('error') === 0) stream.on('error', () => {})
  }
}
