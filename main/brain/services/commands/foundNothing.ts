const QUOTED = /'[^']*'|"(?:\\.|[^"\\])*"/gs
const SEARCH_AT_END = /(?:^|[|;&(\n])\s*(?:[^\s|;&(]*\/)?(?:git\s+grep|[ef]?grep|rg|ag|ack|pgrep|findstr)(?:\s[^|;&\n]*)?$/

/** A search that finds nothing ends as failed commands do, though it has done its work. */
export const foundNothing = (line: string, exitCode: number | null): boolean =>
  exitCode === 1 && SEARCH_AT_END.test(line.trim().replace(QUOTED, '""'))
