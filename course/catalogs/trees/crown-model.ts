/** How wide a tree's crown is, and how closely trees stand, by forest type. */
import { type CrownSurvey, crown_table, type ForestType } from './crown-surveys'

export type CrownCurve = readonly (readonly [heightM: number, crownM: number])[]

export interface ForestCrownTable {
  /** Rising in height; the crown never shrinks. */
  table: CrownCurve
  spacingFactor: number
  /** How many surveys were pooled. */
  courses: number
}

/** Forest type by planting region. */
export const regionForestTypes: Readonly<Record<string, ForestType>> = {
  northeast: 'temperate_mixed',
  southeast: 'temperate_mixed',
  midwest: 'temperate_mixed',
  europe: 'temperate_mixed',
  british: 'temperate_mixed',
  links: 'temperate_mixed',
  asia: 'temperate_mixed',
  newzealand: 'temperate_mixed',
  rockies: 'boreal_conifer',
  northwest: 'boreal_conifer',
  california: 'mediterranean',
  mediterranean: 'mediterranean',
  africa: 'mediterranean',
  australia: 'mediterranean',
  desert: 'arid',
  texas: 'arid',
  greatBasin: 'arid',
  coloradoPlateau: 'arid',
  mojave: 'arid',
  sonoran: 'arid',
  chihuahuan: 'arid',
  arabian: 'arid',
  gulf: 'tropical',
  tropical: 'tropical',
}

/** The surveys as one curve, each height weighted by the trees measured there. */
export function poolCrownSurveys(surveys: readonly CrownSurvey[]): ForestCrownTable | undefined {
  const used = surveys.filter(survey => survey.spacingFactor !== null && survey.table.length >= 2)
  if (used.length === 0) return undefined

  const heights = new Map<number, { crowns: number; count: number }>()
  for (const [height, crown, count] of used.flatMap(survey => survey.table)) {
    const sums = heights.get(height) ?? { crowns: 0, count: 0 }
    heights.set(height, { crowns: sums.crowns + crown * count, count: sums.count + count })
  }
  let widest = 0
  const table = [...heights]
    .sort(([a], [b]) => a - b)
    .map(([height, { crowns, count }]) => {
      widest = Math.max(widest, crowns / count)
      return [height, widest] as const
    })

  const trees = used.reduce((sum, survey) => sum + survey.lidarTrees, 0)
  const factors = used.reduce((sum, survey) => sum + survey.spacingFactor! * survey.lidarTrees, 0)
  return { table, spacingFactor: factors / trees, courses: used.length }
}

const pooledTables = new Map<string, ForestCrownTable | undefined>(
  Object.entries(crown_table).map(([forest, surveys]) => [forest, poolCrownSurveys(surveys)]),
)

export function pooledCrownTable(forest: string): ForestCrownTable | undefined {
  return pooledTables.get(forest)
}

/** Crown diameter in metres; beyond the ends of the curve it stays as at the end. */
export function crownAtHeight(table: CrownCurve, heightM: number | null | undefined): number {
  const height = heightM ?? 0
  const above = table.findIndex(([rowHeight]) => rowHeight >= height)
  if (above === 0) return table[0]![1]
  if (above < 0) return table.at(-1)?.[1] ?? 0
  const [lowHeight, lowCrown] = table[above - 1]!
  const [highHeight, highCrown] = table[above]!
  const share = (height - lowHeight) / (highHeight - lowHeight)
  return lowCrown + (highCrown - lowCrown) * share
}
