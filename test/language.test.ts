/*
 * Walks through the first start, the chat, the menus and the dialogs in Chinese, switches to
 * English by keyboard and walks again. On each screen `check` collects all texts and accessible
 * names, and fails on a raw dictionary key or a text from the other language. `reader` ties that
 * check to one language and finds controls by their translated names, so a missing translation
 * also shows up as a control that can't be found.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'

import { tables } from '#contract/text/dictionary.ts'
import type { Language } from '#contract/text/language.ts'
import { createTranslator } from '#contract/text/translator.ts'

import { startModelServer, testModel } from './modelServer.ts'
import { createDataFolder } from './owner.ts'
import { openWindow, quit } from './window.ts'

/** All that the window shows and names. */
const collectTexts = `(() => {
  const texts = []
  const walker = document.createTreeWalker(document.body)
  while (walker.nextNode()) texts.push(walker.currentNode.textContent)
  for (const element of document.querySelectorAll('*')) {
    for (const name of ['aria-label', 'title', 'placeholder', 'alt']) texts.push(element.getAttribute(name) ?? '')
  }
  return [...new Set(texts.map((text) => text.trim()))]
})()`

/**
 * The first part of each key, such as 'setup' for 'setup.title'.
 */
const areas = new Set([...tables.en.keys()].map((key) => key.split('.')[0]))
/**
 * The shape alone isn't enough, because file names and addresses have dots as well. A text like
 * 'notes.txt' counts as a key only if 'notes' is one of the areas.
 */
const isKey = (text: string): boolean => /^\w+(\.[\w-]+)+$/.test(text) && areas.has(text.split('.')[0])

/** Every text that there is in the other language only. */
function foreign(language: Language): Set<string | undefined> {
  const other = tables[language === 'zh' ? 'en' : 'zh']
  const own = new Set(tables[language].values())
  // Texts that both languages write alike are left out, or the check would reject them in either
  // one.
  return new Set([...other.values()].filter((text) => !own.has(text)))
}

/** Finds the window's controls by what they are called in one language, and checks every screen on the way. */
function reader(page: Page, language: Language) {
  const t = createTranslator(language)
  const strangers = foreign(language)
  const check = async (): Promise<void> => {
    const texts = await page.evaluate<string[]>(collectTexts)
    // Comparing the list with an empty one, and not just its length, makes a failure print the
    // texts that are wrong.
    expect(texts.filter((text) => isKey(text) || strangers.has(text))).toEqual([])
  }
  return {
    t,
    check,
    press: (name: string) => page.getByRole('button', { name }).first().click(),
    checkAndLeaveDialog: async (): Promise<void> => {
      await page.getByRole('dialog').waitFor()
      await check()
      await page.keyboard.press('Escape')
      // Waits until the dialog is gone, so that the next step neither reads it nor clicks into it.
      await page.getByRole('dialog').waitFor({ state: 'detached' })
    },
  }
}

test('a person changes the language by keyboard, and every screen speaks it at once', async () => {
  await using server = await startModelServer()
  await using folder = await createDataFolder()
  // The window takes its first language from the environment, so it must open in Chinese without a
  // setting.
  await using window = await openWindow(folder.path, { LANG: 'zh_CN.UTF-8', LANGUAGE: 'zh_CN' })
  const { page } = window

  const { t, check, press } = reader(page, 'zh')
  await page.getByText(t('welcome.title')).waitFor()
  await check()
  await press(t('setup.start'))
  await page.getByText(t('setup.title')).waitFor()
  await check()
  // Pairs of a button and the heading it leads to. Both ways are only looked at and left again;
  // the third one below is carried out.
  for (const [way, title] of [['OpenAI', t('setup.connectTo', { name: 'OpenAI' })], [t('setup.local'), t('setup.localTitle')]] as const) {
    await press(way)
    await page.getByRole('heading', { name: title }).waitFor()
    await check()
    await press(t('common.back'))
  }
  await press(t('setup.custom'))
  await page.getByLabel(t('setup.address')).fill(server.baseUrl)
  await check()
  await press(t('setup.connect'))
  // The model's name comes from the list that the server gave, so this also waits for the
  // connection to be made.
  await page.getByText(testModel).click()
  await check()
  await press(t('common.continue'))
  await page.getByText(t('welcome.bots.title')).first().waitFor()
  await check()
  await press(t('builtin.firstBot.skip'))
  await page.getByText(t('welcome.meet.title')).waitFor()
  await check()
  await press(t('welcome.vesk.chat'))

  async function walk(language: Language): Promise<void> {
    const { t: name, check: read, press: open, checkAndLeaveDialog } = reader(page, language)
    const message = page.getByRole('textbox', { name: name('chat.placeholder', { name: 'Vesk' }) })
    await message.fill('1 + 1')
    await message.press('Enter')
    // The second walk asks the same question in the same chat, so the last answer is the one to
    // look for.
    await page.getByRole('main').getByText('You said: 1 + 1').last().waitFor()
    await read()
    for (const panel of ['settings.title', 'appMenu.about', 'appMenu.feedback', 'appMenu.updates'] as const) {
      // The menu is opened again for each panel, since choosing one leads away from it.
      await open(name('appMenu.title'))
      await read()
      await open(name(panel))
      await checkAndLeaveDialog()
    }
  }

  await walk('zh')
  // A mark on the window object is lost with a reload. If it's still there at the end, the
  // language changed in the running page.
  await page.evaluate('window.neverReloaded = true')
  await page.keyboard.press('Control+Comma')
  const english = page.getByRole('radio', { name: 'English' })
  await english.waitFor()
  const focused = (): Promise<string> => page.evaluate('document.activeElement.parentElement.textContent')
  // Each try presses Tab once and then reads the label around the focused element, so the focus
  // moves on until it is on the system language.
  await expect.poll(async () => (await page.keyboard.press('Tab'), focused())).toBe(t('language.system'))
  // From the system language, English is two steps to the right. The arrow keys choose a radio
  // button as they move to it.
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('ArrowRight')
  // The dialog is still open and now has its English name, so the change reached what was already
  // on the screen.
  await page.getByRole('dialog', { name: 'General' }).waitFor()
  await reader(page, 'en').checkAndLeaveDialog()
  await walk('en')
  expect(await page.evaluate('window.neverReloaded')).toBe(true)
  await quit(window)
}, 120_000)
