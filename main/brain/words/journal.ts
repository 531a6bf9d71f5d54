/** What a model learns about a call that an earlier attempt at the same work has made already. */
export const journal = {
  done: (summary: string | null): string =>
    `This was done before the work was interrupted, so it was not done again.${summary ? ` Its result was:\n${summary}` : ''}`,
  unknown: 'This was under way when the work was interrupted, and nobody knows whether it took effect. Nothing ran now. Find out first; if it did not take effect, make the same call again.',
  tooOften: 'This same call was made too often in this work, so it did not run.',
}
