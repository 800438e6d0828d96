import { chmod, mkdir, readFile, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { Bridge } from '../bridge/operations'
import { fetchableAddress } from '../bridge/own-schemes'
import { listenOnLoopback } from '../dev/listen-on-loopback'
import { newHome, startLauncher } from './launcher'

test('a page starts the installed game, writes live files for it and seeks in its clips', async () => {
  const home = await newHome()
  const place = async (path: string, content: string) => {
    await mkdir(dirname(join(home, path)), { recursive: true })
    await writeFile(join(home, path), content)
    return join(home, path)
  }
  const install = '.config/tesk-golf-launcher-local/TeskGolf'
  const saved = '.config/Epic/TeskGolf-Local/Saved'
  const manifest = { version: 'v1', entrypoint: 'TeskGolf.sh', files: [] }
  await place(`${install}/.qzmanifest.json`, JSON.stringify(manifest))
  const game = await place(`${install}/TeskGolf.sh`, '#!/bin/sh\necho "$@" > started\n')
  await chmod(game, 0o755)
  await place(`${saved}/SwingClips/Round 1/swing.json`, '{}')
  await place(`${saved}/SwingClips/Round 1/swing.mp4`, '0123456789')

  const launcher = await startLauncher({ home })
  const shapes = [0, 255, 7]
  const answers = await launcher.page.evaluate(async shapes => {
    const { qz } = globalThis as unknown as { qz: Bridge }
    const launched = await qz.launchGame({ directoryCourseId: 'C1', editMode: true })
    const written = await qz.writeRuntimeLiveSurfaces('C1', new Uint8Array(shapes), '<svg/>')
    return { launched, written, url: (await qz.swingClipsList()).clips[0]?.url ?? '' }
  }, shapes)
  expect(answers).toMatchObject({ launched: { launched: true }, written: { ok: true } })
  expect([...(await readFile(join(home, saved, 'CourseRuntime/Live/c1.dat')))]).toEqual(shapes)
  await expect
    .poll(() => readFile(join(home, install, 'started'), 'utf8').catch(() => ''))
    .toContain('-tgdirectory=C1 -tgedit')

  const part = await launcher.page.evaluate(async url => {
    const answer = await fetch(url, { headers: { Range: 'bytes=3-5' } })
    return [answer.status, await answer.text()]
  }, fetchableAddress(answers.url))
  expect(part).toEqual([206, '345'])
  expect(await launcher.close()).toBe(0)
})

test('answers that the browser keeps for one host are not taken for another', async () => {
  const packs = createServer((_request, response) => response.writeHead(206).end('tile'))
  const address = await listenOnLoopback(packs)
  onTestFinished(() => void packs.close())
  const zeros = '0'.repeat(64)
  const pack = `${address}/terrain-packs/${zeros}`
  const path = `tile/0/4?pack=${encodeURIComponent(pack)}&hash=${zeros}`

  const { page } = await startLauncher({ home: await newHome() })
  const read = (address: string) =>
    page.evaluate(async address => (await fetch(address)).text(), address)
  expect(await read(fetchableAddress(`pack-tile://${path}`))).toBe('tile')
  expect(await read(`/${path}`)).toMatch(/^<!doctype html>/)
})
