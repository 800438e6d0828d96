import { chmod, mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { findOpenFolder } from './open-folder'

let isGroupShared = false
let mounts: [root: string, at: string][] = []
vi.mock('./other-people', () => ({
  otherPeople: async () => ({ areHere: true, mayBeIn: () => isGroupShared }),
}))

vi.mock('./read-table', () => ({
  readTable: async () => mounts.map(([root, at]) => ['21', '20', '8:1', root, at]),
}))

interface Case {
  what: string
  /** Folders with their rights, links with where they lead, and the last is the place. */
  way: Record<string, number | string>
  isGroupShared?: boolean
  /** A folder that is there under another path, too, with all of its disk or alone. */
  seenTwice?: string
  isDisk?: boolean
  /** A folder that shows what lies in another one of its disk. */
  shown?: string
  /** What the access list of the first folder says. */
  list?: string
  open?: string
}

const player = `user:${process.getuid?.()}:rwx`
const cases: Case[] = [
  { what: 'a usual home', way: { home: 0o755, 'home/games': 0o775 } },
  {
    what: "a group's folder",
    way: { home: 0o755, 'home/games': 0o775 },
    isGroupShared: true,
    open: 'home/games',
  },
  { what: "everybody's folder", way: { disk: 0o777, 'disk/games': 0o700 }, open: 'disk' },
  {
    what: 'a folder where everybody has entries of their own',
    way: { disk: 0o1777, 'disk/games': 0o755 },
  },
  {
    what: 'a place that everybody may add to',
    way: { disk: 0o755, 'disk/games': 0o1777 },
    open: 'disk/games',
  },
  { what: 'a list with others', way: { disk: 0o775 }, list: 'user:4000:rwx', open: 'disk' },
  { what: 'a list with a group', way: { disk: 0o775 }, list: 'group:4000:rwx', open: 'disk' },
  { what: 'a disk without rights', way: { media: 0o750, 'media/disk': 0o777 }, list: player },
  {
    what: 'one that is also seen elsewhere',
    way: { home: 0o700, 'home/disk': 0o777 },
    seenTwice: 'home/disk',
    isDisk: true,
    open: 'home/disk',
  },
  {
    what: 'a folder of a closed home that is also shared',
    way: { home: 0o700, 'home/games': 0o777 },
    seenTwice: 'home/games',
    open: 'home/games',
  },
  {
    what: 'a folder of a closed home that shows a shared one',
    way: { home: 0o700, 'home/games': 0o777 },
    shown: 'home/games',
    open: 'home/games',
  },
  {
    what: 'a link to a folder in which another link leads on',
    way: {
      disk: 0o755,
      'disk/safe': 0o755,
      open: 0o777,
      'open/link': '../disk/safe',
      'disk/link': '../open/./link',
    },
    open: 'open',
  },
  {
    what: 'a link out of a folder that nobody else gets into',
    way: { home: 0o700, open: 0o777, 'open/games': 0o755, 'home/link': '../open/games' },
    open: 'open',
  },
  { what: 'a link that leads nowhere', way: { link: 'link' }, open: 'link' },
]

test.skipIf(process.platform === 'win32').each(cases)(
  'who may exchange a program behind $what',
  async ({ way, list = '', open, ...given }) => {
    const root = await mkdtemp(join(tmpdir(), 'open-'))
    onTestFinished(() => rm(root, { recursive: true }))
    await chmod(root, 0o755)
    isGroupShared = given.isGroupShared ?? false
    const { seenTwice, isDisk } = given
    const [ofDisk, at] = isDisk ? ['/', join(root, seenTwice!)] : [`/${seenTwice}`, root]
    mounts = [['/', at], ...(seenTwice ? ([[ofDisk, '/srv/disk']] as typeof mounts) : [])]
    if (given.shown) mounts.push(['/srv/games', join(root, given.shown)])
    for (const [path, made] of Object.entries(way)) {
      if (typeof made === 'string') {
        await symlink(made, join(root, path))
      } else {
        await mkdir(join(root, path))
        await chmod(join(root, path), made)
      }
    }
    // Few machines have the tools that make such lists.
    const listed = join(root, Object.keys(way)[0]!)
    const tools = {
      ls: `[ "$2" = "${listed}" ] && echo "drwxr-x---${list && '+'}" || echo drwxr-x---`,
      getfacl: `printf 'user::rwx\\n${list}\\ngroup::---\\n'`,
    }
    await mkdir(join(root, 'bin'))
    for (const [name, script] of Object.entries(tools)) {
      await writeFile(join(root, 'bin', name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
    }
    vi.stubEnv('PATH', join(root, 'bin'))
    onTestFinished(() => void vi.unstubAllEnvs())

    const place = join(root, Object.keys(way).at(-1)!)
    expect(await findOpenFolder(place)).toBe(open && join(root, open))
    // What everybody may add to is safe only while the place is there.
    const isSticky = Object.values(way).includes(0o1777)
    if (isSticky) expect(await findOpenFolder(place, { onceGone: true })).toBeDefined()
  },
)
