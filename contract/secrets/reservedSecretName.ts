/** What shells and programs are steered by: a command would load or start something else for it. */
const steering = [
  'PATH', 'HOME', 'USER', 'LOGNAME', 'SHELL', 'PWD', 'OLDPWD', 'TMPDIR', 'TERM', 'TZ', 'LANG', 'LC_.*', 'IFS', 'ENV', 'CDPATH', 'PS\\d',
  'BASH.*', 'SHELLOPTS', 'GLOBIGNORE', 'PROMPT_COMMAND', 'UID', 'EUID', 'PPID', 'EDITOR', 'VISUAL', 'PAGER', 'BROWSER', 'LESSOPEN', 'LESSCLOSE',
  'LD_.*', 'DYLD_.*', 'GCONV_PATH', '(?:HTTP|HTTPS|FTP|ALL|NO)_PROXY', 'SSL_CERT_(?:FILE|DIR)',
  'GIT_(?:CONFIG.*|EXEC_PATH|SSH|SSH_COMMAND|PROXY_COMMAND|ASKPASS|EXTERNAL_DIFF|PAGER|EDITOR|SEQUENCE_EDITOR|TEMPLATE_DIR|DIR|WORK_TREE)',
  'SSH_ASKPASS', 'SUDO_ASKPASS', 'NODE_(?:OPTIONS|PATH|EXTRA_CA_CERTS)', 'PYTHON(?:PATH|HOME|STARTUP|USERBASE|INSPECT|BREAKPOINT)', 'PERL5(?:LIB|OPT|DB)',
  'PERLLIB', 'RUBY(?:LIB|OPT)', '(?:JAVA_TOOL|JDK_JAVA)_OPTIONS', 'CLASSPATH', 'RUSTC(?:_WRAPPER)?', 'COMMAND_TMPDIR',
]

/** These stand for values that the program keeps by itself. */
const own = ['BROWSER_SECRET', 'REDACTED', 'VESK.*', 'IMPORT_[0-9A-F]{32}_.*']

const reserved = new RegExp(`^(?:${[...steering, ...own].join('|')})$`)

/** Whether the person's secrets can't have this name. */
export const reservedSecretName = (name: string): boolean => reserved.test(name)
