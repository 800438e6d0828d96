import { mkdir, mkdtemp, readdir, readFile, symlink, writeFile } from 'node:fs/promises'
import { createServer, type RequestListener } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { serverUnreachable } from '../../bridge/server-unreachable'
import { listenOnLoopback } from '../../dev/listen-on-loopback'
import type { DesktopShell } from '../shell/desktop-shell'
import { deleteExportZip, downloadFileToDisk, openPath } from './desktop-operations'
import { fetchBytes } from './fetch-bytes'

test('exports are deleted only as zips inside the exports folder', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'exports-'))
  const exports = join(folder, 'CourseExports')
  await mkdir(exports)
  const files = ['A.ZIP', 'notes.txt']
  for (const file of files) await writeFile(join(exports, file), '')
  await writeFile(join(folder, 'outside.zip'), '')

  expect(await deleteExportZip(join(exports, 'A.ZIP'), exports)).toEqual({ ok: true })
  expect(await deleteExportZip(join(exports, 'gone.zip'), exports)).toEqual({ ok: true })
  expect((await deleteExportZip(join(exports, 'notes.txt'), exports)).error).toBe(
    'Refusing to delete a non-zip file.',
  )
  expect((await deleteExportZip(join(exports, '..', 'outside.zip'), exports)).ok).toBe(false)
  expect((await deleteExportZip(join(exports, 'older', 'A.zip'), exports)).ok).toBe(false)
  expect(await readdir(folder)).toEqual(['CourseExports', 'outside.zip'])
  expect(await readdir(exports)).toEqual(['notes.txt'])
})

test('only folders are opened', async () => {
  const openFolder = vi.fn(async () => '')
  const shell = { openFolder } as unknown as DesktopShell
  const folder = await mkdtemp(join(tmpdir(), 'open-'))
  await writeFile(join(folder, 'program.sh'), '')
  expect(await openPath('', shell)).toEqual({ ok: false, error: 'No path' })
  expect((await openPath(join(folder, 'program.sh'), shell)).ok).toBe(false)
  expect(openFolder).not.toHaveBeenCalled()
  expect(await openPath(folder, shell)).toEqual({ ok: true })
})

const servers = new Set<() => void>()
afterAll(() => {
  for (const close of servers) close()
})
async function serve(listener: RequestListener): Promise<string> {
  const server = createServer(listener)
  servers.add(() => server.close())
  return `${await listenOnLoopback(server)}/file?token=secret`
}

test('bytes are fetched up to the limit, declared or not', async () => {
  await expect(fetchBytes('ftp://host/file')).rejects.toThrow('fetchBytes: http(s) URL required')
  const missing = await serve((_request, response) => response.writeHead(404).end())
  await expect(fetchBytes(missing)).rejects.toThrow(/^fetchBytes: HTTP 404 for [^?]*\/file$/)
  const undeclared = await serve((_request, response) => {
    response.write(Buffer.alloc(60))
    response.end(Buffer.alloc(60))
  })
  expect(await fetchBytes(undeclared, 120)).toHaveLength(120)
  await expect(fetchBytes(undeclared, 119)).rejects.toThrow('fetchBytes: response too large')
})

const download = (url: string, filePath: string) =>
  downloadFileToDisk(url, 'file', { chooseSavePath: async () => filePath } as never)

const breaksOff: RequestListener = (_request, response) => {
  response.writeHead(200, { 'Content-Length': 100 })
  response.write('half', () => response.destroy())
}

test.each([
  ['Pine Hill v2.zip', 'Pine Hill v2.zip'],
  ['x/.bash_profile', 'bash_profile.zip'],
  ['/home/ann/.config/autostart/x.desktop', 'x.zip'],
  ['..', 'course.zip'],
])('a download that its maker calls %s is offered as a package', async (name, offered) => {
  const chooseSavePath = vi.fn(async () => null)
  await downloadFileToDisk('', name, { chooseSavePath } as never)
  expect(chooseSavePath).toHaveBeenCalledWith({ title: 'Save download', defaultName: offered })
})

test('a download replaces an earlier copy only once it is complete', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'downloads-'))
  const filePath = join(folder, 'course.zip')
  await writeFile(filePath, 'earlier')

  expect(await download(await serve(breaksOff), filePath)).toEqual({
    ok: false,
    error: serverUnreachable,
  })
  expect(await readFile(filePath, 'utf8')).toBe('earlier')
  const whole = await serve((_request, response) => response.end('new'))
  expect(await download(whole, filePath)).toEqual({ ok: true, filePath })
  expect(await readFile(filePath, 'utf8')).toBe('new')
  expect(await readdir(folder)).toEqual(['course.zip'])
})

test('a download goes where a link leads that the player has chosen, and the link stays', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'downloads-'))
  const [onDisk, filePath] = [join(folder, 'disk.zip'), join(folder, 'course.zip')]
  await writeFile(onDisk, 'old')
  await symlink(onDisk, filePath)
  const server = await serve((_request, response) => response.end('new'))
  expect(await download(server, filePath)).toEqual({ ok: true, filePath })
  expect(await readFile(onDisk, 'utf8')).toBe('new')
  expect(await readdir(folder)).toEqual(['course.zip', 'disk.zip'])
})

test.runIf(process.platform === 'linux')('a download tells where the disk is full', async () => {
  const whole = await serve((_request, response) => response.end('content'))
  const { error } = await download(whole, '/dev/full')
  expect(error).toContain("Couldn't write to /dev: the disk is full")
})
