/*
 * Sorts programs by name into tables: what their operands and options mean, and whether they start
 * another program, run code, reach the network, bring in packages or change the computer. Nothing
 * is decided here, so the caller has to combine the answers. The tables overlap, as `bun` is both
 * an interpreter and an installer, and one hit doesn't rule out another. Those with values are
 * Maps built from object entries, so a program called `constructor` finds nothing instead of an
 * inherited member. They are filled while the module loads, so the constants they use must stand
 * above them.
 */
import type { Usage } from './options.ts'

/**
 * In `operands`, `r` stands for a file that is read and `-` for an argument that is no file, as
 * the pattern of `grep` in `-r*`. The flag alone doesn't prove that no file is written: `sort` is
 * entered here with `-o>`, and `uniq` with `rw`, whose second operand is its output. Operands and
 * options have to be looked at as well. Without a second argument no option is known, as for
 * `rev`.
 */
const reads = (operands: string, options = ''): Usage => ({ operands, options, isReadonly: true })
/**
 * Here `w` marks what is written and `d` what is gone afterwards. In `r*w` the star covers all
 * operands but the last: `cp a b out` reads `a` and `b` and writes `out`, while `mv a b out` with
 * `d*w` also takes `a` and `b` away. `chmod` begins with `-` because its first operand is the
 * mode. `awk` belongs here although its operands are only read, since the program text it gets can
 * write files by itself.
 */
const changes = (operands: string, options = ''): Usage => ({ operands, options, isReadonly: false })

/**
 * Shared by `grep`, `egrep` and `fgrep`, so a change counts for all three. Letters behind one dash
 * are separate flags, `=` marks an option that takes a value, and `<` one whose value is a file to
 * read. A missing `=` shifts the operands: were `m` just one of the letters, `grep -m 5 foo list`
 * would have `5` as its pattern and `foo` as a file. `--color` has none because its value is
 * optional and never follows as a word of its own.
 */
const GREP = `-abcEFGhHiIlLnoPqrRsTUvwxyzZ -# -A= -B= -C= -e= -f< -m= -d= -D= --after-context= --before-context= --context= --color --colour
  --count --exclude= --exclude-dir= --extended-regexp --file< --files-with-matches --files-without-match --fixed-strings --ignore-case
  --include= --invert-match --line-number --line-regexp --max-count= --no-filename --null --only-matching --perl-regexp --quiet --recursive
  --regexp= --silent --text --with-filename --word-regexp --no-messages`

/**
 * One usage for the four checksum programs, which take the same arguments. With `--check` an
 * operand is a list of sums instead of the data itself, but it is still read, so `r*` fits both
 * ways. Single letters may be spread over several groups, as `-bct` and `-z` are here.
 */
const CHECKSUM = reads('r*', '-bct --check --binary --text --quiet --status --strict --tag --zero -z')

/** Programs whose files can be told from their arguments. What isn't listed may do anything. */
export const programs: ReadonlyMap<string, Usage> = new Map(Object.entries({
  '[': reads('-*', '-abcdefghknoprstuwxzGLNOS'),
  ':': reads('-*'),
  awk: changes('-r*', '-F= -v= -f<'),
  basename: reads('-*', '-az -s= --multiple --suffix= --zero'),
  cat: reads('r*', '-AbeEnstTuv --number --show-all --show-ends --show-tabs --squeeze-blank --number-nonblank'),
  chmod: changes('-w*', '-cfvR --recursive --verbose --quiet --changes --reference<'),
  chown: changes('-w*', '-cfhvRHLP --recursive --verbose --quiet --no-dereference --reference<'),
  cmp: reads('rr--', '-bls -i= -n= --silent --quiet --verbose --bytes='),
  column: reads('r*', '-txens -c= -s= -o= -N= --table --separator='),
  comm: reads('rr', '-123iz'),
  cp: changes('r*w', `
    -abdfHilLnpPrRsuvxZ -S= -t> --archive --backup --force --interactive --link --no-clobber --no-dereference --parents --preserve --recursive
    --symbolic-link --target-directory> --update --verbose --reflink --no-target-directory -T
  `),
  cut: reads('r*', '-nsz -b= -c= -d= -f= --bytes= --characters= --delimiter= --fields= --only-delimited --output-delimiter= --complement'),
  date: reads('-*', '-uRI -d= -r< --date= --iso-8601 --rfc-3339 --utc --universal --reference<'),
  df: reads('r*', '-ahHiklPT -t= -x= --all --human-readable --inodes --local --total --type='),
  diff: reads('rr', `
    -abBdeEiNnpqrstTuwyZ -# -c -C= -I= -U= -W= -x= -X< --brief --color --exclude= --ignore-all-space --ignore-case --ignore-space-change
    --new-file --recursive --side-by-side --unified --minimal --no-dereference --report-identical-files --strip-trailing-cr --text --width=
  `),
  dirname: reads('-*', '-z --zero'),
  du: reads('r*', '-0abcDhHklLmsSxP -d= -t= --all --apparent-size --bytes --exclude= --human-readable --max-depth= --summarize --total --si --time'),
  echo: reads('-*', '-neE'),
  egrep: reads('-r*', GREP),
  expr: reads('-*'),
  false: reads('-*'),
  fgrep: reads('-r*', GREP),
  file: reads('r*', '-0bhikLNprsvz -F= -f< -m< --brief --dereference --mime --mime-type --mime-encoding'),
  fold: reads('r*', '-bs -w= --width= --spaces'),
  free: reads('-*', '-bkmghltw -s= -c= --human --mega --giga'),
  grep: reads('-r*', GREP),
  groups: reads('-*'),
  head: reads('r*', '-qvz -# -c= -n= --bytes= --lines= --quiet --verbose'),
  hexdump: reads('r*', '-bcCdovx -n= -s= -e='),
  id: reads('-*', '-agGnruzZ --user --group --groups --name --real'),
  install: changes('r*w', '-bcCdDpsv -g= -m= -o= -S= -t> --directory --mode= --owner= --group= --target-directory>'),
  jq: reads('-r*', `
    -acCejMnrRsS --arg= --argjson= --compact-output --exit-status --null-input --raw-input --raw-output --slurp --sort-keys --tab --indent=
    --color-output --monochrome-output
  `),
  ln: changes('r*w', '-bfiLnPrsTv -S= -t> --force --symbolic --relative --verbose --no-dereference --target-directory>'),
  ls: reads('r*', `
    -aAbBcCdDfFgGhHiklLmnNopqQrRsStuUvxXZ1 -I= -T= -w= --all --almost-all --author --classify --color --directory --full-time
    --group-directories-first --hide= --human-readable --ignore= --inode --numeric-uid-gid --recursive --reverse --si --size --sort --time
    --time-style --width= --format
  `),
  md5sum: CHECKSUM,
  mkdir: changes('w*', '-pvZ -m= --mode= --parents --verbose'),
  mv: changes('d*w', '-bfinTuvZ -S= -t> --backup --force --interactive --no-clobber --target-directory> --update --verbose'),
  nl: reads('r*', '-p -b= -d= -f= -h= -i= -l= -n= -s= -v= -w='),
  nproc: reads('-*', '--all --ignore='),
  od: reads('r*', '-abcdfilosxv -A= -j= -N= -S= -t= -w='),
  paste: reads('r*', '-sz -d= --delimiters= --serial'),
  pgrep: reads('-*', '-acfilnoxvw -d= -g= -G= -P= -s= -t= -u= -U='),
  printenv: reads('-*', '-0'),
  printf: reads('-*'),
  ps: reads('-*', `
    -AaceEfFHjlLmMnNrSTvwxyZ -C= -g= -G= -o= -O= -p= -q= -s= -t= -u= -U= --forest --headers --no-headers --sort= --pid= --ppid= --format=
  `),
  pwd: reads('-*', '-LP'),
  readlink: reads('r*', '-emfnqsvz --canonicalize --no-newline'),
  realpath: reads('r*', '-emLPqsz --relative-to= --relative-base= --canonicalize-missing'),
  rev: reads('r*'),
  rg: reads('-r*', `
    -.abcFhHiIlLnNopPqsSuUvwxz0 -# -A= -B= -C= -d= -e= -E= -f< -g= -j= -m= -M= -r= -t= -T= --after-context= --before-context= --context=
    --color= --column --count --count-matches --files --files-with-matches --files-without-match --fixed-strings --glob= --heading --hidden
    --iglob= --ignore-case --invert-match --json --line-number --max-count= --max-depth= --multiline --no-filename --no-heading --no-ignore
    --no-line-number --no-messages --only-matching --pcre2 --quiet --regexp= --replace= --smart-case --sort= --stats --trim --type= --type-not=
    --unrestricted --vimgrep --with-filename --word-regexp
  `),
  rm: changes('d*', '-dfiIrRv --dir --force --interactive --one-file-system --preserve-root --recursive --verbose'),
  rmdir: changes('d*', '-pv --parents --verbose --ignore-fail-on-non-empty'),
  seq: reads('-*', '-w -f= -s= --format= --separator= --equal-width'),
  sha1sum: CHECKSUM,
  sha256sum: CHECKSUM,
  sha512sum: CHECKSUM,
  shred: changes('d*', '-fuvxz -n= -s= --remove --force --zero --iterations='),
  sleep: reads('-*'),
  sort: reads('r*', `
    -bcCdfghiMmnrRsuVz -k= -o> -S= -t= --check --field-separator= --general-numeric-sort --human-numeric-sort --ignore-case --key=
    --numeric-sort --output> --reverse --stable --unique --version-sort --zero-terminated
  `),
  stat: reads('r*', '-fLtx -c= --dereference --file-system --format= --printf= --terse'),
  strings: reads('r*', '-afow -e= -n= -t= --all --bytes='),
  tac: reads('r*', '-br -s='),
  tail: reads('r*', '-fFqrvz -# -c= -n= -s= --bytes= --follow --lines= --pid= --quiet --retry --verbose'),
  tee: changes('w*', '-aip --append --ignore-interrupts'),
  test: reads('-*', '-abcdefghknoprstuwxzGLNOS'),
  touch: changes('w*', '-acfhm -d= -r< -t= --date= --no-create --reference<'),
  tr: reads('-*', '-cCdst --complement --delete --squeeze-repeats --truncate-set1'),
  tree: reads('r*', '-aAcCdDfFghilnNpqQrsStuUvxJX -I= -L= -P= --dirsfirst --du --filelimit= --gitignore --noreport --prune --sort='),
  true: reads('-*'),
  truncate: changes('w*', '-co -r< -s= --no-create --size= --reference<'),
  type: reads('-*', '-afptP'),
  uname: reads('-*', '-amnoprsvi --all'),
  uniq: reads('rw', '-cdDiuz -f= -s= -w= --count --ignore-case --repeated --unique'),
  unlink: changes('d'),
  uptime: reads('-*', '-ps'),
  wc: reads('r*', '-clLmw --bytes --chars --lines --words --max-line-length'),
  which: reads('-*', '-as --all'),
  who: reads('-*', '-abdHlmpqrstTu'),
  whoami: reads('-*'),
  xxd: reads('rw', '-abeEipru -c= -g= -l= -o= -s='),
}))

/** What `git` only looks at, without an option that names a program or a file to write. */
export const gitReads: ReadonlySet<string> = new Set([
  'blame', 'cat-file', 'describe', 'diff', 'diff-tree', 'grep', 'log', 'ls-files', 'ls-tree', 'merge-base', 'name-rev', 'rev-list',
  'rev-parse', 'shortlog', 'show', 'show-ref', 'status', 'whatchanged',
])

/** Programs that run what stands behind their own options. The options with a value are named. */
export const starters: ReadonlyMap<string, string> = new Map(Object.entries({
  builtin: '',
  caffeinate: '-t= -w=',
  command: '',
  chronic: '',
  doas: '-C= -u=',
  env: '-C= -u= --chdir= --unset=',
  exec: '-a=',
  flock: '',
  ionice: '-c= -n= -p=',
  nice: '-n= --adjustment=',
  nohup: '',
  pkexec: '--user=',
  setarch: '',
  setsid: '',
  stdbuf: '-e= -i= -o= --error= --input= --output=',
  sudo: '-C= -D= -g= -h= -p= -R= -r= -t= -T= -u= -U= --chdir= --group= --host= --user=',
  time: '-f= -o= --format= --output=',
  timeout: '-k= -s= --kill-after= --signal=',
  unbuffer: '',
  xargs: '-a= -d= -E= -I= -L= -n= -P= -s= --arg-file= --delimiter= --max-args= --max-lines= --max-procs= --replace=',
}))

/**
 * Apart from `interpreters` because what a shell runs is itself a command line, the kind of text
 * that `parse` takes, which Python or Ruby code is not. Names match whole and in this case only:
 * `bash` is found, `/bin/bash` is not, so a path must be cut down to its last part before the
 * lookup.
 */
export const shells: ReadonlySet<string> = new Set(['ash', 'bash', 'dash', 'fish', 'ksh', 'mksh', 'sh', 'zsh'])

/** Programs that run whatever code they are given. */
export const interpreters = /^(?:node|deno|bun|python[\d.]*|pypy3?|perl|ruby|php|lua|osascript|tclsh|Rscript|julia|pwsh)$/

/**
 * These names are spread into `networked` below, so one added here counts in both sets, while one
 * added only there, like `ssh`, is no downloader. `http` and `https` are names of programs here,
 * not the beginnings of addresses.
 */
export const downloaders: ReadonlySet<string> = new Set(['curl', 'wget', 'aria2c', 'http', 'https', 'xh', 'fetch', 'lynx'])

/** Reach the network whatever their arguments are. */
export const networked: ReadonlySet<string> = new Set([
  ...downloaders, 'ab', 'aws', 'az', 'dig', 'drill', 'ftp', 'gcloud', 'gh', 'glab', 'gsutil', 'host', 'kubectl', 'links', 'mail', 'mosh',
  'nc', 'ncat', 'netcat', 'nmap', 'nslookup', 'ping', 'ping6', 'rclone', 'rsync', 'scp', 'sendmail', 'sftp', 'socat', 'ssh', 'ssh-copy-id',
  'telnet', 'traceroute', 'w3m', 'websocat', 'whois', 'yt-dlp',
])

/** Commands of package managers that bring code from the network. */
const INSTALL = 'add|ci|i|install|update|upgrade|reinstall|get|sync'
/**
 * Each pattern says which commands of that program count. The group around `INSTALL` makes `^` and
 * `$` hold for every alternative; without it, `ci` would be found in the middle of any word. So
 * `npm ci` counts and `npm run` doesn't. `/./` takes any argument, because `npx` and its like
 * fetch what they are told to run. The pattern of `pacman` is open at its end, so that letters
 * joined to the option, as in `-Syu`, match too.
 */
export const installers: ReadonlyMap<string, RegExp> = new Map(Object.entries({
  apk: /^add$/,
  apt: /^(?:install|upgrade|full-upgrade)$/,
  'apt-get': /^(?:install|upgrade|dist-upgrade)$/,
  brew: /^(?:install|upgrade|reinstall)$/,
  bun: /^(?:add|i|install|update|x)$/,
  bunx: /./,
  cargo: /^(?:add|install|update)$/,
  choco: /^install$/,
  composer: /^(?:install|require|update)$/,
  conda: /^(?:create|install|update)$/,
  dnf: /^install$/,
  dotnet: /^(?:restore|add)$/,
  gem: /^(?:install|update)$/,
  go: /^(?:get|install)$/,
  mise: /^install$/,
  npm: new RegExp(`^(?:${INSTALL}|exec|x|create|init)$`),
  npx: /./,
  pacman: /^-S/,
  pip: /^(?:install|download)$/,
  pip3: /^(?:install|download)$/,
  pipx: /^(?:install|run|upgrade)$/,
  pnpm: new RegExp(`^(?:${INSTALL}|dlx|create)$`),
  pnpx: /./,
  poetry: /^(?:add|install|update)$/,
  snap: /^install$/,
  uv: /^(?:add|sync|pip|tool|run)$/,
  uvx: /./,
  winget: /^install$/,
  yarn: new RegExp(`^(?:${INSTALL}|dlx|create)$`),
  yum: /^install$/,
  zypper: /^(?:in|install)$/,
}))

/** Change how the computer itself works. */
export const systemPrograms: ReadonlySet<string> = new Set([
  'bless', 'chsh', 'crontab', 'csrutil', 'dd', 'defaults', 'diskutil', 'fdisk', 'firewall-cmd', 'groupadd', 'hostnamectl', 'insmod',
  'iptables', 'ip6tables', 'launchctl', 'localectl', 'loginctl', 'lvremove', 'mkswap', 'modprobe', 'mount', 'networksetup', 'nft', 'nmcli',
  'nvram', 'parted', 'passwd', 'pmset', 'rmmod', 'scutil', 'security', 'setenforce', 'spctl', 'swapoff', 'swapon', 'sysctl', 'systemctl',
  'systemsetup', 'timedatectl', 'tmutil', 'ufw', 'umount', 'update-grub', 'useradd', 'userdel', 'usermod', 'visudo', 'wipefs',
])
