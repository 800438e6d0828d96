import {
  mkdir,
  mkdtemp,
  open,
  readFile,
  rename,
  rm,
  stat,
  symlink,
  writeFile,
} from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { packFolder } from './pack-folder'
import { extractZipEntry, readZipDirectory, readZipEntry } from './read-zip'
import { type StoredZipInput, storedZipSize, writeStoredZip } from './write-stored-zip'

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'zip-'))
})
afterAll(() => rm(folder, { recursive: true }))

async function zipFile(name: string, content: Uint8Array) {
  const path = join(folder, name)
  await writeFile(path, content)
  return path
}

async function written(inputs: StoredZipInput[]) {
  const pieces = []
  for await (const piece of writeStoredZip(inputs)) pieces.push(piece)
  return Buffer.concat(pieces)
}

test('entries copied out of a packed zip arrive unpacked in a new one of the promised size', async () => {
  const long = 'fairway '.repeat(100_000)
  const source = await zipFile(
    'source.zip',
    zipSync({
      'Île/größe.txt': strToU8(long),
      'plain.bin': [new Uint8Array([1, 2, 3]), { level: 0 }],
    }),
  )
  const entries = await readZipDirectory(source)
  const inputs: StoredZipInput[] = [
    ...entries.map((entry, index) => ({ name: `${index}.bin`, fromZip: source, entry })),
    { name: 'a.txt', bytes: strToU8('hello') },
  ]
  const copy = await written(inputs)
  expect(copy.length).toBe(storedZipSize(inputs))
  const unpacked = unzipSync(copy)
  expect(Object.keys(unpacked)).toEqual(['0.bin', '1.bin', 'a.txt'])
  expect(strFromU8(unpacked['0.bin']!)).toBe(long)
  expect(unpacked['1.bin']).toEqual(new Uint8Array([1, 2, 3]))
  const copied = await readZipDirectory(await zipFile('copy.zip', copy))
  expect(copied.map(entry => entry.crc32)).toEqual([...entries.map(e => e.crc32), 0x3610a686])

  expect(entries[0]?.name).toBe('Île/größe.txt')
  const target = join(folder, 'new', 'folder', 'size.txt')
  await extractZipEntry(source, entries[0]!, target)
  expect(await readFile(target, 'utf8')).toBe(long)
})

test('a folder is packed without what is to be left out', async () => {
  const long = 'bunker '.repeat(200_000)
  const source = join(folder, 'plugin')
  for (const [name, content] of Object.entries({
    'a.txt': 'x',
    'empty.txt': '',
    'Content/Saved/old.txt': 'old',
    'Content/größe.txt': long,
  })) {
    await mkdir(dirname(join(source, name)), { recursive: true })
    await writeFile(join(source, name), content)
  }
  // Large content may lie on another disk; a link may also lead round in a circle.
  await rename(join(source, 'Content'), join(folder, 'moved'))
  await symlink(join(folder, 'moved'), join(source, 'Content'), 'junction')
  await symlink(source, join(folder, 'moved', 'round'), 'junction')
  const zip = join(folder, 'plugin.zip')
  const progress: number[] = []
  const count = await packFolder(source, zip, {
    skip: name => name.endsWith('Saved'),
    onProgress: (done, total) => progress.push(done / total),
  })
  expect([count, progress.at(-1)]).toEqual([3, 1])
  const unpacked = unzipSync(await readFile(zip))
  expect(Object.keys(unpacked).sort()).toEqual(['Content/größe.txt', 'a.txt', 'empty.txt'])
  expect(strFromU8(unpacked['Content/größe.txt']!)).toBe(long)
  expect((await stat(zip)).size).toBeLessThan(long.length / 10)
  expect((await readZipDirectory(zip)).map(entry => entry.uncompressedSize).sort()).toContain(1)
  expect(await packFolder(source, join(folder, 'none.zip'), { skip: () => true })).toBe(0)
})

test('sizes are known by arithmetic alone', async () => {
  expect(storedZipSize([])).toBe(22)
  expect(storedZipSize([{ name: 'a.txt', bytes: new Uint8Array(5) }])).toBe(113)
})

test('an archive beyond four gigabytes keeps its sizes and places', async () => {
  // The large entry's data is left out of the stream and stands as a hole in the file.
  const size = 2 ** 32 + 5
  const empty = await zipFile('empty.zip', zipSync({ x: new Uint8Array() }))
  const [entry] = await readZipDirectory(empty)
  const inputs: StoredZipInput[] = [
    {
      name: 'large.pak',
      fromZip: empty,
      entry: { ...entry!, compressedSize: 0, uncompressedSize: size },
    },
    { name: 'after.txt', bytes: strToU8('behind it') },
  ]
  const path = join(folder, 'large.zip')
  const file = await open(path, 'w')
  let at = 0
  for await (const piece of writeStoredZip(inputs)) {
    await file.write(piece, 0, piece.length, at)
    at += piece.length + (at === 0 ? size : 0)
  }
  await file.close()

  expect((await stat(path)).size).toBe(storedZipSize(inputs))
  const [large, after] = await readZipDirectory(path)
  expect(large).toMatchObject({ uncompressedSize: size, compressedSize: size })
  expect((await readZipEntry(path, after!)).toString()).toBe('behind it')
})

test('more entries than a plain zip can count', async () => {
  const inputs = Array.from({ length: 65_540 }, (_, index) => ({
    name: String(index),
    bytes: new Uint8Array(),
  }))
  const zip = await written(inputs)
  expect(zip.length).toBe(storedZipSize(inputs))
  const entries = await readZipDirectory(await zipFile('many.zip', zip))
  expect(entries.at(-1)?.name).toBe('65539')
  expect(entries).toHaveLength(65_540)
})

test('the longest comment is read past, and what is no zip is called so', async () => {
  const zip = await written([{ name: 'a', bytes: strToU8('x') }])
  zip.writeUInt16LE(0xffff, zip.length - 2)
  const commented = await zipFile('comment.zip', Buffer.concat([zip, Buffer.alloc(0xffff, ' ')]))
  expect(await readZipDirectory(commented)).toHaveLength(1)
  await expect(readZipDirectory(await zipFile('short.zip', Buffer.from('PK')))).rejects.toThrow(
    'zip: no end-of-central-directory record (not a zip file?)',
  )
})

test('an entry that is not what the directory says is refused', async () => {
  const zip = await zipFile('odd.zip', zipSync({ 'a.json': new Uint8Array(5_000_000) }))
  const [entry] = await readZipDirectory(zip)
  const read = (change: object, limit?: number) =>
    readZipEntry(zip, { ...entry!, ...change }, limit)
  await expect(read({}, 1000)).rejects.toThrow('is 5000000 bytes — too big to buffer')
  await expect(read({ uncompressedSize: 10 })).rejects.toThrow('more than the 10 bytes it declares')
  await expect(read({ uncompressedSize: 5_000_001 })).rejects.toThrow('is damaged')
  await expect(read({ crc32: 1 })).rejects.toThrow('is damaged')
})
