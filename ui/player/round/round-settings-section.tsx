/*
 * Shows the settings a round was played with, as titled groups of label and value and a table of
 * surfaces. The groups come ready worded from settingGroups, while the surfaces are ordered,
 * labelled and formatted here. Parts without content render nothing, and with neither items nor
 * surfaces the whole section goes, heading included.
 */
import type { RoundSettings, SurfaceSetting } from '../../../server/types/rounds'
import { Table } from '../../kit/table'
import { humanizeValue } from '../../play/game-settings/game-settings'
import { formatFixed, formatRounded } from '../shared/figures'
import shared from '../shared/player.module.css'
import styles from './round-settings-section.module.css'
import { type SettingItem, settingGroups } from './setting-items'

export function RoundSettingsSection({ round }: { round: RoundSettings }) {
  const groups = settingGroups(round)
  const surfaces = round.surfaceSettings ?? []
  if (surfaces.length === 0 && groups.every(({ items }) => items.length === 0)) return null
  return (
    <section className={shared.section}>
      <h2>Match Settings</h2>
      <div className={shared.panel}>
        <div className={styles.groups}>
          {groups.map(group => (
            <SettingsGroup key={group.title} {...group} />
          ))}
        </div>
        <SurfaceSettingsTable surfaces={surfaces} />
      </div>
    </section>
  )
}

/**
 * The section passes on its groups without filtering, so an empty one has to vanish here, title
 * and all.
 */
export function SettingsGroup({ title, items }: { title: string; items: readonly SettingItem[] }) {
  if (items.length === 0) return null
  return (
    <div>
      <h3 className={styles.title}>{title}</h3>
      <dl>
        {items.map(({ label, value }) => (
          <div key={label} className={styles.item}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </div>
  )
}

/**
 * Serves two ends: it names the surfaces and its insertion order is the order of the rows. A new
 * entry must therefore be put where its row should stand.
 */
const settingsSurfaces = new Map([
  ['green', 'Green'],
  ['fringe', 'Fringe'],
  ['fairway', 'Fairway'],
  ['tee', 'Tee'],
  ['semiRough', 'Semi-Rough'],
  ['rough', 'Rough'],
  ['deepRough', 'Deep Rough'],
  ['sand', 'Fairway Bunker'],
  ['greensideSand', 'Greenside Bunker'],
  ['pineStraw', 'Pine Straw'],
  ['dirt', 'Dirt'],
])

/** The known ones first, in their own order. */
function inOrder(surfaces: readonly SurfaceSetting[]): SurfaceSetting[] {
  // Goes through the known names, not the round's list. A name the round lacks yields an empty
  // array, which flatMap drops, and of a repeated name the first entry is taken.
  const known = [...settingsSurfaces.keys()].flatMap(
    name => surfaces.find(({ surface }) => surface === name) ?? [],
  )
  // Surfaces that the map doesn't know keep their given order at the end, and get their label from
  // humanizeValue.
  return [...known, ...surfaces.filter(({ surface }) => !settingsSurfaces.has(surface))]
}

/**
 * Zero gets the dash too, not just null and undefined. Conversions sit inside the callback, so
 * they run on real values only: 12.7 mm of grass is 12.7 / 25.4 = 0.5 in.
 */
const orDash = (value: number | null | undefined, words: (value: number) => string) =>
  value ? words(value) : '–'

export function SurfaceSettingsTable({ surfaces }: { surfaces: readonly SurfaceSetting[] }) {
  if (surfaces.length === 0) return null
  return (
    <div>
      <h3 className={styles.title}>Surfaces</h3>
      <Table aria-label="Surfaces" className={styles.surfaces}>
        <thead>
          <tr>
            <th>Surface</th>
            <th data-number>Firmness</th>
            <th data-number>Roll-out</th>
            <th data-number>Grass</th>
            <th data-number>Ball speed kept</th>
            <th data-number>Spin kept</th>
          </tr>
        </thead>
        <tbody>
          {inOrder(surfaces).map(row => (
            <tr key={row.surface}>
              <td>{settingsSurfaces.get(row.surface) ?? humanizeValue(row.surface)}</td>
              <td data-number>{orDash(row.firmnessIn, inches => formatFixed(inches, 3, ' in'))}</td>
              <td data-number>{orDash(row.speedFt, feet => formatFixed(feet, 1, ' ft'))}</td>
              <td data-number>{orDash(row.grassMm, mm => formatFixed(mm / 25.4, 2, ' in'))}</td>
              <td data-number>{orDash(row.lieSpeedKeptPct, share => formatRounded(share, '%'))}</td>
              <td data-number>{orDash(row.lieSpinKeptPct, share => formatRounded(share, '%'))}</td>
            </tr>
          ))}
        </tbody>
      </Table>
    </div>
  )
}
