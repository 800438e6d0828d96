import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { findBrowser } from './find-browser'
import { placeProfile } from './place-profile'

test.runIf(process.platform === 'linux')(
  'a snap is taken where nothing else is, and the profile goes along with each change of browser',
  async () => {
    const home = await mkdtemp(join(tmpdir(), 'home-'))
    onTestFinished(() => rm(home, { recursive: true }))
    vi.stubEnv('HOME', home)
    const write = async (path: string, text: string) => {
      await mkdir(dirname(join(home, path)), { recursive: true })
      await writeFile(join(home, path), text, { mode: 0o755 })
    }
    await write('usr/bin/snap', 'a program')
    await mkdir(join(home, 'snap/bin'), { recursive: true })
    await symlink('../../usr/bin/snap', join(home, 'snap/bin/chromium'))
    await write('ubuntu/chromium-browser', '#!/bin/sh\nexec /snap/bin/chromium "$@"\n')
    await write('google/google-chrome', '#!/bin/sh\nexec /opt/google/chrome/chrome "$@"\n')
    const find = (...folders: string[]) =>
      findBrowser({ PATH: folders.map(folder => join(home, folder)).join(delimiter) })
    const [link, script] = [find('snap/bin'), find('ubuntu')]
    const chrome = find('ubuntu', 'snap/bin', 'google')
    expect(chrome).toBe(join(home, 'google/google-chrome'))

    const data = '.config/tesk-golf-launcher'
    const drafts = 'Default/IndexedDB/drafts'
    await write(`${data}/browser/${drafts}`, 'mine')
    const place = async (browser: string) => {
      const profile = await placeProfile(browser, join(home, data))
      expect(await readFile(join(profile, drafts), 'utf8')).toBe('mine')
      return profile.slice(home.length + 1)
    }
    expect(await place(chrome)).toBe(`${data}/browser`)
    const inSnap = 'snap/chromium/common/tesk-golf-launcher'
    expect(await place(link)).toBe(inSnap)
    expect(await place(script)).toBe(inSnap)
    await write(`${data}/browser/Default/Preferences`, 'of a browser that could not start')
    expect(await place(chrome)).toBe(`${data}/browser`)
  },
)
