import { treePresetMix } from '../course/catalogs/trees/regional-planting-mixes'
import { chooseSpecies } from '../course/catalogs/trees/tree-species-choice'

const treeCount = 100_000

/** The trees differ as real ones do: most have a height, some a family or a leaf type. */
function requestOf(index: number) {
  return {
    seed: `${index}:5:6:7`,
    heightM: index % 5 ? 2 + (index % 30) : null,
    family: index % 10 === 0 ? 'oak' : null,
    leafType: index % 7 === 0 ? 'needleleaved' : null,
    onTurf: index % 3 === 0,
  }
}

export async function run(): Promise<void> {
  const requests = Array.from({ length: treeCount }, (_, index) => requestOf(index))
  const pools = {
    'a regional mix': treePresetMix('desert'),
    'the whole catalog': [],
  }
  for (const [name, pool] of Object.entries(pools)) {
    const start = performance.now()
    for (const request of requests) chooseSpecies(request, pool)
    const ms = performance.now() - start
    console.log(`species of ${treeCount} trees from ${name}: ${ms.toFixed(0)} ms`)
  }
  const choice = 'mix:Tree_Red_Oak=2;Tree_Bur_Oak;Tree_English_Oak{Tree_English_Oak_Forest_01_A}'
  const start = performance.now()
  for (const request of requests) chooseSpecies({ ...request, choice }, [])
  const ms = performance.now() - start
  console.log(`species of ${treeCount} trees of one tree area: ${ms.toFixed(0)} ms`)
}
