import { useEffect, useState } from 'react'
import type { TurfTest } from '../../../../course/catalogs/surfaces/turf-test'
import { runInSlices } from '../../../map/run-in-slices'
import type { TreeSet } from '../stored/tree-set'
import { countSpeciesAndSources, type Mix, speciesOfSet, type TreeCounts } from './shown-species'

const noCounts: TreeCounts = { species: [], sources: [] }

/** Telling the species of 100,000 trees takes long, and is done between the page's other work. */
export function useTreeCounts(
  sets: readonly TreeSet[],
  mix: Mix,
  onTurf: TurfTest | null,
  isWanted: boolean,
): TreeCounts {
  const [counts, setCounts] = useState(noCounts)
  useEffect(() => {
    if (!isWanted) return
    let isLeft = false
    function* count(): Generator<void, TreeCounts | null> {
      for (const set of sets) {
        if (isLeft) return null
        speciesOfSet(set, mix, onTurf)
        yield
      }
      return countSpeciesAndSources(sets, mix, onTurf)
    }
    // After the picture of the edit that changed them.
    const timer = setTimeout(async () => {
      const counted = await runInSlices(count())
      if (counted && !isLeft) setCounts(counted)
    })
    return () => {
      isLeft = true
      clearTimeout(timer)
    }
  }, [sets, mix, onTurf, isWanted])
  return isWanted ? counts : noCounts
}
