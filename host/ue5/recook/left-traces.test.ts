import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { restoreLeftMirrorFiles } from './mirror-files'
import { clearStaging } from './pak-rebuild'

test("clearing up in somebody else's project changes no file outside it", async () => {
  const folder = await mkdtemp(join(tmpdir(), 'project-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const project = join(folder, 'project')
  const backups = join(project, 'Saved', 'CourseRescue', 'x', 'MirrorBackup')
  for (const each of [backups, join(project, 'Plugins'), join(folder, 'Content')]) {
    await mkdir(each, { recursive: true })
  }
  const own = [join(folder, '.profile'), join(folder, 'Content', 'own.umap')]
  for (const path of own) await writeFile(path, 'mine')
  const backup = join(backups, 'M_Rock.uasset')
  await writeFile(backup, 'theirs')
  const link = join(project, 'M_Rock.uasset')
  await symlink(own[0]!, link)
  const list = [own[0], link].map(original => ({ original, backup }))
  await writeFile(join(backups, 'backup-manifest.json'), JSON.stringify(list))
  await symlink(folder, join(project, 'Plugins', 'CourseRescueStaging'), 'junction')

  await restoreLeftMirrorFiles(project)
  await clearStaging(project)
  for (const path of own) expect(await readFile(path, 'utf8')).toBe('mine')
  expect(await readFile(link, 'utf8')).toBe('theirs')
})
