// `node scripts/lock-terrain-tools.mjs`: names every package of the terrain tools exactly.
//
// Run it before a release, on a machine that reaches conda-forge and has micromamba on its path.
// It writes resources/terrain-locks/, from which launchers then install; without those files each
// player's machine chooses packages that fit host/terrain/environment/pinned-versions.json.
import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './set-up.mjs'

const { python, ...others } = JSON.parse(
  readFileSync(join(root, 'host/terrain/environment/pinned-versions.json'), 'utf8'),
)
const folder = join(root, 'resources', 'terrain-locks')
mkdirSync(folder, { recursive: true })

for (const [platform, pythonVersion] of Object.entries(python)) {
  const wanted = Object.entries({ python: pythonVersion, ...others })
  const args = ['create', '--dry-run', '--json', '-n', 'terrain-lock', '-c', 'conda-forge']
  const specs = wanted.map(([name, version]) => `${name}=${version}`)
  const answer = execFileSync('micromamba', [...args, '--platform', platform, ...specs], {
    encoding: 'utf8',
    maxBuffer: 64 * 1024 * 1024,
  })
  const packages = JSON.parse(answer).actions.LINK.map(({ url, md5 }) => `${url}#${md5}`)
  const lines = [
    `# platform: ${platform}`,
    '# Terrain tools (GDAL/PDAL) — explicit, no-solve env lock',
    '@EXPLICIT',
    ...packages.sort(),
  ]
  writeFileSync(join(folder, `${platform}.lock`), `${lines.join('\n')}\n`)
  console.log(`${platform}: ${packages.length} packages`)
}
