import type { ReactNode } from 'react'
import type { TerrainBuildRecord } from '../../../server/types/directory'
import { type FootprintPlan, footprintSides } from '../footprint/footprint-plan'
import styles from './terrain-facts-bar.module.css'

const feetPerMetre = 3.28084
const feet = (metres: number) => Math.round(metres * feetPerMetre)

export const formatDistance = (metres: number) =>
  metres < 1000 ? `${Math.round(metres)} m` : `${(metres / 1000).toFixed(2)} km`

type Props = {
  plan: FootprintPlan
  /** Null while the automatic one is not measured. */
  surroundings: number | null
  horizon: number | null
  isAuto: boolean
  heights: NonNullable<TerrainBuildRecord['minMax']>['inner']
  /** The build button. */
  children: ReactNode
}

/** The numbers of a course's ground, in one line. */
export function TerrainFactsBar(props: Props) {
  const { plan, surroundings, horizon, isAuto, heights, children } = props
  const { lat, lon } = plan.center
  const { width, length } = footprintSides(plan)
  const { minMeters: min = 0, maxMeters: max = 0 } = heights ?? {}
  return (
    <div className={styles.bar}>
      <dl>
        <Fact name="Center" title="Latitude, longitude of the terrain center">
          {lat.toFixed(6)}, {lon.toFixed(6)}
        </Fact>
        <Fact
          name="Footprint"
          title="The footprint's width east to west by its length north to south"
        >
          {formatDistance(width)} × {formatDistance(length)}
        </Fact>
        <Fact
          name="Surroundings"
          title="How far across the ground built round the footprint reaches: Automatic, everything seen from the course; Manual, your size"
        >
          {formatDistance(surroundings ?? plan.outerMeters)}
          {surroundings === null && isAuto && ' (not measured yet)'}
        </Fact>
        <Fact name="Horizon" title="How far across the far ground reaches, past the surroundings">
          {horizon === null ? 'None' : formatDistance(horizon)}
        </Fact>
        {heights && (
          <>
            <Fact name="Elevation" title="Lowest to highest sampled elevation">
              {min.toFixed(1)}–{max.toFixed(1)} m ({feet(min)}–{feet(max)} ft)
            </Fact>
            <Fact name="Relief" title="Total vertical range across the canvas">
              {(max - min).toFixed(1)} m ({feet(max - min)} ft)
            </Fact>
          </>
        )}
      </dl>
      {children}
    </div>
  )
}

function Fact({ name, title, children }: { name: string; title: string; children: ReactNode }) {
  return (
    <div title={title}>
      <dt>{name}</dt>
      <dd>{children}</dd>
    </div>
  )
}
