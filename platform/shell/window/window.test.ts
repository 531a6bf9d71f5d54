/*
 * Drives whole windows with real pages and checks what passes between page and application. Each
 * test gives a page and a bridge script to the shared fixture, registers its listeners and then
 * loads the page, since messages may come as soon as the document runs. Covered are the bridge,
 * ports, closing, appearance, links and a failed opening. The fixture is made once and disposed of
 * after the last test.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'

import type { Event } from '../../base/event.ts'
import { createTestShell, type TestShell } from '../testing/testWindow.ts'

// Whole processes start here, which a busy machine may take long for.
vi.setConfig({ testTimeout: 60_000 })

let fixture: TestShell

beforeAll(() => {
  fixture = createTestShell()
})

afterAll(() => fixture.dispose())

/**
 * Resolves with the next value of an event and unsubscribes. The event must not fire while it is
 * being subscribed to, because stop has no value until then.
 */
const next = <T>(event: Event<T>): Promise<T> =>
  new Promise((resolve) => {
    const stop = event((value) => {
      stop()
      resolve(value)
    })
  })

// The page collects its report while its first script runs, which shows that the bridge was there
// before it. Each attempt to change the api must leave add and the list working as before.
test('a bridge is there before the first script, frozen and alone with its privilege', async () => {
  const window = fixture.openWindow(
    `<iframe srcdoc="<script>parent.frames.inner = typeof api + typeof shellBridge</script>"></iframe>
    <script>
      const attempts = [() => { api = 1 }, () => { delete globalThis.api }, () => { api.add = 1 }, () => { api.deep.list.push(1) }]
      const report = {
        sum: api.add(1, 2),
        argv: api.argv,
        reachable: typeof shellBridge + typeof shellInbox + typeof shellDeliver,
        refused: attempts.map((attempt) => { 'use strict'; try { attempt() } catch {} return api.add(2, 2) === 4 && api.deep.list.length === 1 }),
      }
      addEventListener('load', async () => {
        const stop = api.watch((value) => api.say({ ...report, inner: frames.inner, value, failure }))
        const failure = await api.fail().catch((error) => error.message)
        api.ask({ bytes: new Uint8Array([1, 2, 3]) })
      })
    </script>`,
    {
      argv: ['--strip'],
      page: 'window.half = 1',
      privileged: `
        let watcher
        shellBridge.on('pushed', (value) => watcher(value))
        shellBridge.expose('api', {
          add: (a, b) => a + b,
          argv: shellBridge.argv,
          deep: { list: [1] },
          say: (value) => shellBridge.send('say', value),
          ask: (value) => shellBridge.request('ask', value),
          fail: () => shellBridge.request('nobody'),
          watch: (listener) => { watcher = listener; return () => {} },
        })`,
    },
  )
  const heard = new Promise((resolve) => {
    window.on('say', (value, sender) => resolve({ value, sender }))
  })
  // Closes the circle: the page asks with bytes, the handler pushes them back on another channel,
  // and the watcher in the page then says the whole report. The bytes thus cross the bridge three
  // times and must still be a Uint8Array.
  window.handle('ask', (value) => window.send('pushed', value))
  await window.load('index.html', 'part')
  expect(await heard).toEqual({
    value: {
      sum: 3,
      argv: ['--strip'],
      reachable: 'undefinedundefinedundefined',
      refused: [true, true, true, true],
      inner: 'undefinedundefined',
      value: { bytes: new Uint8Array([1, 2, 3]) },
      failure: 'Nobody answers "nobody"',
    },
    sender: { mainFrame: true, url: 'https://fixture.app/index.html#part' },
  })
})

/** Gives back long texts as they came, others with what kind of port they came by. */
const portPage = `<script>
  addEventListener('message', ({ source, ports: [port] }) => {
    if (source !== window || !port) return
    port.onmessage = ({ data }) => port.postMessage(data.length > 1e5 ? data : { real: port instanceof MessagePort, data })
  })
</script>`
const portBridge = {
  privileged: `
    shellBridge.on('port', (value, port) => window.postMessage(value, '*', [port]))
    shellBridge.send('ready')`,
}

test('a page talks on a port of its own, which ends with its document', async () => {
  const window = fixture.openWindow(portPage, portBridge)
  const connect = () => {
    const [near, far] = fixture.shell.createChannel()
    // Posts at three stages, two before the far end is handed over and one after, all before the
    // near end starts. They must arrive in the order 1, 2, 3.
    for (const message of [1, 2]) near.post(message)
    window.send('port', {}, far)
    near.post(new Uint8Array([3]))
    near.start()
    return near
  }
  // Merely gives the variable a port to begin with; the ready listener replaces it for each
  // document.
  let port = fixture.shell.createChannel()[0]
  const seen: unknown[] = []
  window.onNavigated(() => seen.push('navigated'))
  window.on('ready', () => {
    port = connect()
    port.onMessage((message) => seen.push(message))
  })
  await window.load('index.html')
  const answers = [1, 2, new Uint8Array([3])].map((data) => ({ real: true, data }))
  await expect.poll(() => seen).toEqual(['navigated', ...answers])

  // Kept apart, because the reload makes the ready listener put a new port into the variable.
  const first = port
  const closed = next(first.onClose)
  window.reload()
  await closed
  // Goes to the port of the document that has ended. If it reached the next document, an answer
  // with 'late' would turn up among those expected below.
  first.post('late')
  await expect.poll(() => seen).toEqual(['navigated', ...answers, 'navigated', ...answers])
})

test('a message of many pieces passes both ways', async () => {
  const window = fixture.openWindow(portPage, portBridge)
  await window.load('index.html')
  const [near, far] = fixture.shell.createChannel()
  window.send('port', {}, far)
  // Three characters repeated 200,000 times make 600,000, well above the 100,000 from which the
  // page echoes a text unchanged. Characters of one, two and three bytes in UTF-8 make a wrong cut
  // between pieces visible.
  const message = 'ä€x'.repeat(200_000)
  const answer = next(near.onMessage)
  near.start()
  near.post(message)
  // Compares first and expects a boolean, so that a failure does not print both long texts.
  expect(await answer === message).toBe(true)
})

test('a window that is closed may stay, and comes back', async () => {
  const window = fixture.openWindow('<p>Hello')
  const events: string[] = []
  window.onHide(() => events.push('hide'))
  window.onShow(() => events.push('show'))
  window.onClosed(() => events.push('closed'))
  // Cancelling keeps the window alive, and hiding it is left to the listener. The function
  // returned here takes the listener away again, after which close destroys the window.
  const stay = window.onClose((request) => {
    request.cancel()
    window.hide()
  })
  await window.load('index.html')
  window.show()
  window.close()
  // Read right after close without waiting: the question to the listeners is put and answered in
  // the same turn.
  expect([window.visible, window.destroyed]).toEqual([false, false])
  window.show()
  expect(window.focused).toBe(true)
  stay()
  window.close()
  expect(window.destroyed).toBe(true)
  expect(events).toEqual(['show', 'hide', 'show', 'closed'])
})

test('pages follow the appearance that the application wants', async () => {
  const { theme } = fixture.shell
  const window = fixture.openWindow(
    `<script>const query = matchMedia('(prefers-color-scheme: dark)'); say(query.matches); query.onchange = () => say(query.matches)</script>`,
    { privileged: `shellBridge.expose('say', (value) => shellBridge.send('dark', value))` },
  )
  const seen: unknown[] = []
  window.on('dark', (value) => seen.push(value))
  await window.load('index.html')
  const system = theme.dark
  const changes: boolean[] = []
  theme.onChange(() => changes.push(theme.dark))
  // Picks the opposite of what the system has, so that the page is sure to see a change on any
  // machine.
  theme.source = system ? 'light' : 'dark'
  await expect.poll(() => seen).toEqual([system, !system])
  theme.source = 'system'
  // Going back to the system must undo the override in the page too, not just in the theme.
  await expect.poll(() => seen).toEqual([system, !system, system])
  expect(changes).toEqual([!system, system])
})

// The two ways to open a new window are reported as links, while the two attempts to leave the
// page are dropped without a report. The click on the fragment link is the one that takes effect,
// as the final address shows.
test('links open nothing and leave nothing', async () => {
  const window = fixture.openWindow(
    `<a id="beside" target="_blank" href="https://a.example/">A</a><a id="away" href="https://b.example/">B</a>
    <a id="own" href="#part">C</a><script>
      addEventListener('load', () => {
        for (const id of ['beside', 'away', 'own']) document.getElementById(id).click()
        open('https://c.example/')
        location = 'https://d.example/'
        setTimeout(() => say(location.href), 100)
      })
    </script>`,
    { privileged: `shellBridge.expose('say', (text) => shellBridge.send('said', text))` },
  )
  const links: string[] = []
  window.onLink((url) => links.push(url))
  const said = new Promise((resolve) => { window.on('said', resolve) })
  await window.load('index.html')
  expect(await said).toBe('https://fixture.app/index.html#part')
  expect(links).toEqual(['https://a.example/', 'https://c.example/'])
})

test('a window that fails to open takes no page from the next one', async () => {
  await fixture.openWindow('<p>Hello').load('index.html')
  const broken = fixture.shell.createWindow({
    title: '',
    width: 0.5,
    height: 1,
    backgroundColor: '#ffffff',
    pages: fixture.folder,
    bridge: { page: '', privileged: '', argv: [] },
  })
  await expect(broken.load('index.html')).rejects.toThrow('Target.createTarget')
  // The failed window must leave nothing behind that this one could pick up, such as the content
  // meant for it.
  await fixture.openWindow('<p>Hello').load('index.html')
})
