import { rm, symlink, utimes } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testGame } from './game.fixture'

async function gameWithClips() {
  const game = await testGame()
  const clips = join(game.savedDir, 'SwingClips')
  const session = join(clips, 'Round 1 #2')
  await game.place(join(session, 'a.mp4'), Buffer.from(Array.from({ length: 100 }, (_, i) => i)))
  return { ...game, clips, session }
}

test('clips are listed with what can be read of them', async () => {
  const { call, place, clips, session } = await gameWithClips()
  const description = {
    track: 'a.track',
    drawing: 'a.DRAWING',
    camera: 'face-on',
    shotId: 5,
    ball: { speed: '70', hla: 1.5 },
  }
  await place(join(session, 'a.JSON'), JSON.stringify(description))
  await place(join(session, 'a.track'), '{"points":[]}')
  await place(join(session, 'a.DRAWING'), '{}')
  await place(join(session, 'half.json'), '{"clip":')
  await place(join(clips, 'Escaping', 'b.json'), '{"clip":"../../b.mp4","track":"../../b.track"}')
  await place(join(clips, '..', 'b.track'), 'secret')
  // Nothing can be read there. Not everybody may make links on Windows.
  if (process.platform !== 'win32') await symlink('lost', join(clips, 'lost'))

  const list = await call('swingClipsList')
  const [outside, inside] = list.clips.sort((a, b) => a.url.localeCompare(b.url))
  expect(list.clips).toHaveLength(2)
  expect(outside).toMatchObject({ url: '', trackPath: '' })
  expect(inside).toEqual({
    path: join(session, 'a.mp4'),
    url: 'swing-clip://clips/Round%201%20%232/a.mp4',
    trackPath: join(session, 'a.track'),
    drawingPath: '',
    camera: 'face-on',
    view: '',
    shotId: '',
    ball: { speed: 0, hla: 1.5, vla: 0, totalSpin: 0, spinAxis: 0 },
  })

  expect(await call('swingClipTrack', inside!.trackPath)).toEqual({
    ok: true,
    json: '{"points":[]}',
  })
  for (const path of ['Round 1 #2/a.track', join(clips, '..', 'b.track'), inside!.path]) {
    expect(await call('swingClipTrack', path)).toEqual({
      ok: false,
      error: "Not a swing clip's track",
    })
  }
})

test('the clips of an old round are read again only when one was added or deleted', async () => {
  const { call, place, clips } = await gameWithClips()
  const folders = ['last year', 'today'].map(name => join(clips, name))
  const film = (camera: string, name = 'a') =>
    Promise.all(
      folders.map(folder => place(join(folder, `${name}.json`), JSON.stringify({ camera }))),
    )
  const cameras = async () =>
    (await call('swingClipsList')).clips.map(({ camera }) => camera).sort()
  await film('first')
  await utimes(folders[0]!, 1, 1)
  expect(await cameras()).toEqual(['first', 'first'])
  // The game completes a description in place.
  await film('second')
  expect(await cameras()).toEqual(['first', 'second'])
  await film('third', 'b')
  expect(await cameras()).toEqual(['second', 'second', 'third', 'third'])
  await rm(join(folders[0]!, 'a.json'))
  expect(await cameras()).toEqual(['second', 'third', 'third'])
})

test('a player seeks in a clip by byte ranges', async () => {
  const game = await gameWithClips()
  const ask = async (range?: string) => {
    const url = 'swing-clip://clips/Round%201%20%232/a.mp4'
    const answer = await game.fetch(url, range === undefined ? {} : { range })
    const bytes = new Uint8Array(await answer.arrayBuffer())
    if (answer.ok) expect(answer.headers.get('content-length')).toBe(String(bytes.length))
    return [answer.status, answer.headers.get('content-range'), bytes[0], bytes.length]
  }
  expect(await ask()).toEqual([200, null, 0, 100])
  expect(await ask('bytes=0-1,5-6')).toEqual([200, null, 0, 100])
  expect(await ask('bytes=0-0')).toEqual([206, 'bytes 0-0/100', 0, 1])
  expect(await ask('bytes=90-')).toEqual([206, 'bytes 90-99/100', 90, 10])
  expect(await ask('bytes=95-500')).toEqual([206, 'bytes 95-99/100', 95, 5])
  expect(await ask('bytes=-3')).toEqual([206, 'bytes 97-99/100', 97, 3])
  expect(await ask('bytes=-500')).toEqual([206, 'bytes 0-99/100', 0, 100])
  for (const range of ['bytes=-0', 'bytes=5-2', 'bytes=100-']) {
    expect(await ask(range)).toEqual([416, 'bytes */100', undefined, 0])
  }
})

test('only videos inside the clips folder are served', async () => {
  const game = await gameWithClips()
  await game.place(join(game.savedDir, 'secret.mp4'), 'secret')
  await game.place(join(game.clips, 'a.mov'), 'other')
  for (const path of ['clips/..%2Fsecret.mp4', 'clips/a.mov', 'clips/', 'other/a.mp4']) {
    const answer = await game.fetch(`swing-clip://${path}`)
    expect([answer.status, await answer.text()]).toEqual([404, 'Not found'])
  }
})
