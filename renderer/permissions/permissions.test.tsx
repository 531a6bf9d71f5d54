/*
 * Runs the permission screens in a browser against the example answers, and checks both what the
 * person sees and which changes were sent. The two screen tests are long walks in which later
 * steps build on earlier ones, so their order matters. The table at the end checks the reading of
 * site names without a screen.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { showApp, vesk } from '../app/testApp.tsx'
import { answerPermissions } from './examplePermissions.ts'
import { readDomain } from './readDomain.ts'

afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('levels, sites and what was allowed for good are in the person’s hands, and shown as they are stored', async () => {
  let changes: unknown[] = []
  // The array is handed over while the app is being set up and goes on filling afterwards, so the
  // checks below see the changes made by clicks.
  const { brain } = await showApp({}, (answering) => {
    ;({ changes } = answerPermissions(answering, vesk.id))
  })
  await expect.element(page.getByRole('textbox', { name: 'Message Vesk' })).toBeVisible()
  await userEvent.keyboard('{Control>},{/Control}')
  await page.getByRole('button', { name: 'Permissions' }).click()
  const commands = page.getByRole('group', { name: 'Run commands' })
  await commands.getByText('Never').click()
  await expect.element(commands.getByRole('radio', { name: 'Never' })).toBeChecked()

  // A full address is refused and sends no change, which the count of changes further down
  // confirms.
  await page.getByRole('textbox', { name: 'Site' }).fill('https://example.com')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Enter just the name of the site')
  await page.getByRole('textbox', { name: 'Site' }).fill(' Docs.Example.com ')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('button', { name: 'Remove docs.example.com' })).toBeVisible()

  await page.getByRole('button', { name: 'Take back npm, git' }).click()
  await expect.element(page.getByRole('button', { name: 'Take back npm, git' })).not.toBeInTheDocument()
  // Two changes exactly: the refused address sent nothing, and taking back a grant goes through a
  // method of its own.
  expect(changes).toMatchObject([{ levels: { run_command: 'never' } }, { network: { allowAll: false } }])

  // Takes the place of the working handler, so that the next change fails.
  brain.handle('permissions.set', () => {
    throw new RpcError(RpcErrorCodes.internal, 'disk_full')
  })
  await commands.getByText('Always').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('What you see is what is stored')
  // The level must stay at what was stored last, not at what was clicked.
  await expect.element(commands.getByRole('radio', { name: 'Never' })).toBeChecked()
})

test('folders that a terminal finds from anywhere are not offered, Docker is opened on a second thought, and a host is switched on with its key', async () => {
  let changes: unknown[] = []
  await showApp({}, (answering) => {
    ;({ changes } = answerPermissions(answering, vesk.id))
  })
  await expect.element(page.getByRole('textbox', { name: 'Message Vesk' })).toBeVisible()
  await userEvent.keyboard('{Control>},{/Control}')
  await page.getByRole('button', { name: 'Permissions' }).click()
  await page.getByRole('button', { name: 'Advanced' }).click()
  await page.getByRole('button', { name: /^Program folders/ }).click()
  // Not a whole path, since it starts with a tilde. The click on the next button leaves the field,
  // which brings up the error, and the line is missing from the changes at the end.
  await page.getByRole('textbox', { name: 'Program folders' }).fill('~/bin')
  await page.getByRole('button', { name: 'From Vesk Bot' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('whole paths')
  await page.getByRole('button', { name: 'Add all' }).click()
  await page.getByRole('button', { name: 'Permissions' }).last().click()
  await page.getByRole('button', { name: 'Advanced' }).click()
  await page.getByRole('group', { name: 'Docker' }).getByText('Docker Desktop').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('reach the whole computer')
  // Still just the folders: choosing the runtime has asked for consent but sent nothing yet.
  expect(changes).toHaveLength(1)
  await page.getByRole('button', { name: 'Allow', exact: true }).click()
  await page.getByRole('button', { name: /^SSH hosts/ }).click()
  await page.getByRole('switch', { name: 'Let commands connect to shop-server-in-the-north' }).click()
  // Polls because the last click can return before its change arrives. The relative folder is gone
  // from the first entry, and the host is sent with id_ecdsa although no key was picked by hand.
  await expect.poll(() => changes).toEqual([
    { pathEntries: ['/opt/tools/bin', '/home/ada/.local/bin'] },
    { dockerRuntime: 'desktop' },
    { sshHosts: { 'shop-server-in-the-north': { enabled: true, identity: 'id_ecdsa' } } },
  ])
})

// Spaces around the name and capitals are put right, and other scripts become their ASCII form. A
// path, a wildcard or a dot at the end is refused rather than trimmed.
test.each([
  [' Example.COM ', 'example.com'],
  ['bücher.example', 'xn--bcher-kva.example'],
  ['example.com/a', undefined],
  ['*.example.com', undefined],
  ['example.com.', undefined],
  ['', undefined],
])('the site "%s" is read as %s', (typed, domain) => {
  expect(readDomain(typed)).toBe(domain)
})
