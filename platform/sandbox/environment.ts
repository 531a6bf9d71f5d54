/** What a command gets of this process's own environment. Everything else may hold keys, or lead to the person's session. */
const PASSED_ON = /^(?:PATH|LANG|LANGUAGE|LC_\w+|TZ|USER|LOGNAME|NIX_PATH|SSL_CERT_FILE|SSL_CERT_DIR|NODE_EXTRA_CA_CERTS)$/

export function commandEnvironment(temporary: string, env: Readonly<Record<string, string>> = {}): Record<string, string> {
  const own = Object.entries(process.env).flatMap(([name, value]) => (value !== undefined && PASSED_ON.test(name) ? [[name, value]] : []))
  return {
    PATH: '/usr/local/bin:/usr/bin:/bin', ...Object.fromEntries(own), HOME: temporary, TMPDIR: temporary, TERM: 'dumb',
    // Nobody is there to answer, and a question would hold the command up for ever.
    GIT_TERMINAL_PROMPT: '0', PAGER: 'cat', GIT_PAGER: 'cat', DEBIAN_FRONTEND: 'noninteractive',
    ...env,
  }
}

/** Leads programs to the one way out. They take it, as nothing else connects; it is no protection. */
export function proxyEnvironment(port: number, socat?: string): Record<string, string> {
  const proxy = `http://127.0.0.1:${port}`
  const own = 'localhost,127.0.0.1,::1'
  return {
    HTTP_PROXY: proxy, HTTPS_PROXY: proxy, ALL_PROXY: proxy, NO_PROXY: own,
    http_proxy: proxy, https_proxy: proxy, all_proxy: proxy, no_proxy: own,
    NODE_USE_ENV_PROXY: '1',
    JAVA_TOOL_OPTIONS: ['http', 'https'].map((scheme) => `-D${scheme}.proxyHost=127.0.0.1 -D${scheme}.proxyPort=${port}`).join(' '),
    GIT_SSH_COMMAND: `ssh -o ProxyCommand='${socat ? `${socat} - PROXY:127.0.0.1:%h:%p,proxyport=${port}` : `/usr/bin/nc -X connect -x 127.0.0.1:${port} %h %p`}'`,
  }
}
