/*
 * Checks three helpers of the desktop by their results alone: arguments for dialog programs,
 * changes read from lines of the login manager, and proxy rules from environment variables. No
 * dialog is opened here.
 */
import { expect, test } from 'vitest'

import { kdialogArguments, zenityArguments } from './fileDialogs.ts'
import { readSignal } from './power.ts'
import { systemProxy } from './systemProxy.ts'

test('file dialogs get their titles, places and kinds as arguments of their own', () => {
  const filters = [{ name: 'Images', extensions: ['png', 'jpg'] }]
  // The closing slash marks the place as a folder. Filters are given but must not show up, as a
  // folder has no extension.
  expect(zenityArguments({ save: false, kind: 'folder', defaultPath: '/a b', filters })).toEqual([
    '--file-selection', '--filename=/a b/', '--directory',
  ])
  // A title that looks like an option has to stay behind `--title=`.
  expect(zenityArguments({ save: true, title: '--help', defaultPath: '/a/b.png', filters })).toEqual([
    '--file-selection', '--title=--help', '--filename=/a/b.png', '--save', '--confirm-overwrite', '--file-filter=Images | *.png *.jpg',
  ])
  // Here the dialog gets the folder `/a` and not the file in it.
  expect(kdialogArguments({ save: false, kind: 'file', multiple: true, defaultPath: '/a/b.png', filters })).toEqual([
    '--multiple', '--separate-output', '--getopenfilename', '/a', 'Images (*.png *.jpg)',
  ])
})

// The word in brackets decides between suspend and resume. Other signals give undefined.
test.each([
  ['/org/freedesktop/login1: org.freedesktop.login1.Manager.PrepareForSleep (true,)', 'suspend'],
  ['/org/freedesktop/login1: org.freedesktop.login1.Manager.PrepareForSleep (false,)', 'resume'],
  ['/org/freedesktop/login1/session/_31: org.freedesktop.login1.Session.Lock ()', 'lock'],
  ['/org/freedesktop/login1/session/_31: org.freedesktop.login1.Session.Unlock ()', 'unlock'],
  ["/org/freedesktop/login1: org.freedesktop.login1.Manager.SessionNew ('1', objectpath '/a')", undefined],
])('the login manager says "%s"', (line, change) => {
  expect(readSignal(line)).toBe(change)
})

// Port 80 must survive although URL parsing drops it as the default of http. In the last row
// `.example.org` covers `api.example.org`, so the proxy is passed by.
test.each([
  [{}, 'DIRECT'],
  [{ https_proxy: 'http://proxy.example:3128' }, 'PROXY proxy.example:3128'],
  [{ HTTPS_PROXY: 'proxy.example:3128', NO_PROXY: 'other.example' }, 'PROXY proxy.example:3128'],
  [{ https_proxy: 'http://proxy.example:80' }, 'PROXY proxy.example:80'],
  [{ https_proxy: 'https://proxy.example' }, 'HTTPS proxy.example:443'],
  [{ all_proxy: 'socks5://proxy.example:1080' }, 'SOCKS proxy.example:1080'],
  [{ https_proxy: 'http://proxy.example:3128', no_proxy: 'localhost, .example.org' }, 'DIRECT'],
])('the proxy of %o is %s', async (env, rules) => {
  expect(await systemProxy('https://api.example.org/', env)).toBe(rules)
})
