import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { HostJob } from '../../bridge/types/host-job'
import type { TerrainJobResult, TerrainProgress } from '../../bridge/types/terrain'
import { createHostJobs } from './host-jobs'
import { unheardJobNotes } from './unheard-jobs'

const built: TerrainJobResult = { ok: true, cancelled: false }

/** A page that builds the terrain of Great Heath, until `end` is called. */
function terrainBuild() {
  const told = vi.fn<(jobs: HostJob[]) => void>()
  const jobs = createHostJobs(told)
  const page = { isGone: false, send: vi.fn() }
  let end = (_answer: TerrainJobResult) => {}
  let tell = (_word: TerrainProgress) => {}
  jobs.setAccount('pia')
  const about = { kind: 'terrain', courseId: 'heath', subject: 'Great Heath' } as const
  const answer = jobs.run(page, about, (_signal, caller) => {
    tell = word => caller.send('terrainProgress', word)
    return new Promise(resolve => {
      end = resolve
    })
  })
  return {
    jobs,
    page,
    about,
    answer,
    told,
    end: () => end(built),
    tell: (word: TerrainProgress) => tell(word),
  }
}

test('a page that is loaded again finds the running job, its latest news and its answer', async () => {
  const { jobs, page, about, told, end, tell } = terrainBuild()
  const words = [0, 30, 60].map(
    stepPercent => ({ phase: 'compute', stepId: 'download', stepPercent }) as const,
  )
  for (const word of words) tell(word)
  page.isGone = true

  const [job] = jobs.list()
  expect(job).toMatchObject({ ...about, account: 'pia', hasEnded: false })
  expect(job!.news.map(({ word }) => word)).toEqual([words[0], words[2]])
  await expect(jobs.run({ send() {} }, about, async () => built)).rejects.toThrow(
    'A terrain job is already running: Great Heath.',
  )
  const joined = jobs.join({ send() {} }, job!.id)
  end()
  expect(await joined).toEqual(built)
  expect(told).toHaveBeenLastCalledWith([])
})

test.each([
  {
    case: 'nobody was told of stays until a page asks for it',
    isGone: true,
    left: [{ hasEnded: true }],
  },
  {
    case: 'another player would hear of stays, too',
    isGone: false,
    account: 'ada',
    left: [{ hasEnded: true }],
  },
  { case: 'its own page hears of is forgotten', isGone: false, left: [] },
])('an end that $case', async ({ isGone, account = 'pia', left }) => {
  const { jobs, page, answer, end } = terrainBuild()
  page.isGone = isGone
  jobs.setAccount(account)
  end()
  await answer
  expect(jobs.list()).toMatchObject(left)
  expect(jobs.isRunning('terrainJob')).toBe(false)
  for (const { id } of jobs.list()) expect(await jobs.join({ send() {} }, id)).toEqual(built)
  expect(jobs.list()).toEqual([])
})

test('an export and a publish that ended with the launcher are told by the next one, once', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'jobs-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const start = () => {
    const notes = unheardJobNotes(folder)
    return createHostJobs(notes.write, notes.read())
  }
  const page = { send() {} }
  const killed = start()
  killed.setAccount('pia')
  const unended = () => new Promise<never>(() => {})
  void killed.run(page, { kind: 'export', subject: 'Heath_v2' }, unended)
  void killed.run(page, { kind: 'publish', subject: 'Heath_v1.zip' }, unended)
  void killed.run(page, { kind: 'gameSync' }, unended)

  const next = start()
  expect(next.list()).toMatchObject([
    { kind: 'export', account: 'pia', hasEnded: true },
    { kind: 'publish', account: 'pia', hasEnded: true },
  ])
  expect(next.isRunning('publishJob')).toBe(false)
  const [exported, published] = next.list()
  await expect(next.join(page, exported!.id)).rejects.toThrow('whether Heath_v2 was exported')
  expect(start().list()).toMatchObject([{ kind: 'publish' }])
  await expect(next.join(page, published!.id)).rejects.toThrow('whether Heath_v1.zip was published')
  expect(start().list()).toEqual([])
})
