import { desertSoils, rockStyles } from '../../../course/catalogs/look/look-choices'
import {
  findGroundSetting,
  type GroundLook,
  type GroundSetting,
  groundSettingRanges,
  resolveGroundSettings,
} from '../../../course/catalogs/surfaces/ground-settings'
import { groundSettingsOf } from '../../../course/draft/shapes/ground-settings-of'
import { setGroundSetting } from '../../../course/draft/shapes/set-ground-setting'
import type { PreparedSources } from '../../../course/sources/document/prepared-sources'
import { Button } from '../../kit/button'
import type { MapPanelProps } from '../map/map-panel-props'
import {
  applyEdits,
  clearForShapes,
  effectiveLooks,
  newId,
  pointListsOf,
  setForShapes,
} from './ground-setting-edits'
import { LookChoicePicker } from './look-choice-picker'
import { LookPanel } from './look-panel'
import { LookSlider } from './look-slider'
import styles from './map-panels.module.css'

const [plantKey, rockKey] = ['desert.plantCoverPct', 'desert.rockCoverPct'] as const
const view = resolveGroundSettings([])

export const snapToStep = (value: number, step: number) => Math.round(value / step) * step

/** Of desert without a cover of its own: that of the course, else the usual one. */
function courseCover(sources: PreparedSources) {
  const settings = groundSettingsOf(sources)
  const settingOf = (key: string) => findGroundSetting(settings, key)?.value
  const look: GroundLook = { plantCoverPct: settingOf(plantKey), rockCoverPct: settingOf(rockKey) }
  const { plantPct } = view.desertCover(look, 'scrub')
  return { plantPct, rockPct: view.desertCover(look, 'bare').rockPct }
}

export function DesertStylePanel({ course, selection }: MapPanelProps) {
  const { sources, shapes, look, setLook } = course
  if (!sources || !shapes) return null
  const isSelected = ({ id, surface }: { id: string; surface: string }) =>
    surface === 'desert' && selection.ids.includes(id)
  const selected = pointListsOf(shapes, isSelected)
  const isOwn = selected.length > 0
  const looks = effectiveLooks(sources)
  const coverOf = (pointsId: string) => {
    const area = shapes.features.find(
      feature => isSelected(feature) && shapes.sources.get(feature.id)?.pointsId === pointsId,
    )
    return view.desertCover(looks.get(pointsId), area?.desertGround === 'scrub' ? 'scrub' : 'bare')
  }
  const covers = isOwn ? selected.map(coverOf) : [courseCover(sources)]
  const isMany = selected.length > 1
  const shape = isMany ? "these shapes'" : "this shape's"
  const set = (key: string, value: GroundSetting['value']) =>
    applyEdits(course, now =>
      isOwn ? setForShapes(now, key, value, selected) : setGroundSetting(now, key, value, newId),
    )
  const slider = (label: string, title: string, key: typeof plantKey | typeof rockKey) => {
    const values = covers.map(({ plantPct, rockPct }) =>
      snapToStep((key === plantKey ? plantPct : rockPct) ?? 0, 0.5),
    )
    return (
      <LookSlider
        key={`${key} ${selected}`}
        label={label}
        title={title}
        value={values[0]!}
        mixed={new Set(values).size > 1}
        {...groundSettingRanges[key]}
        unit="%"
        onSet={value => set(key, value)}
      />
    )
  }
  const ownCoverCleared = (now: PreparedSources) =>
    clearForShapes(now, [plantKey, rockKey], selected)
  const stored = groundSettingsOf(sources)
  const hasCourseCover = [plantKey, rockKey].some(
    key => typeof findGroundSetting(stored, key)?.value === 'number',
  )
  const name = !isOwn
    ? "Every desert area's cover"
    : isMany
      ? "These desert areas' cover"
      : "This desert area's cover"
  return (
    <LookPanel name="The desert's style" title="Desert style" tour="desert-style">
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings the look of a form */}
      <div role="group" aria-label={name} className={styles.group}>
        <h4>
          {!isOwn
            ? "Every desert area's cover"
            : isMany
              ? `These ${selected.length} desert areas`
              : 'This desert area'}
        </h4>
        {slider(
          'Plant cover',
          isOwn
            ? `Share of ${shape} ground under low desert plants`
            : "Share of the scrub's ground under low desert plants; bare ground takes a fifth of it",
          plantKey,
        )}
        {slider(
          'Rock cover',
          isOwn
            ? `Share of ${shape} ground covered by rock, over the soil survey's. 0 % clears its rocks`
            : "Share of bare desert's ground covered by rock, in piles with open ground between, where the soil survey maps no rock outcrop",
          rockKey,
        )}
        {!isOwn ? (
          <p className={styles.hint}>Select a desert area to give it a cover of its own.</p>
        ) : ownCoverCleared(sources).length > 0 ? (
          <Button
            size="sm"
            title={`Give ${isMany ? 'these desert areas' : 'this desert area'} ${hasCourseCover ? "the course's" : isMany ? "their region's" : "its region's"} cover`}
            onClick={() => applyEdits(course, ownCoverCleared)}
          >
            {hasCourseCover ? "Course's cover" : "Region's cover"}
          </Button>
        ) : (
          <p className={styles.hint}>
            The course's cover. Select nothing to set every desert area's.
          </p>
        )}
      </div>
      <div className={styles.group}>
        <h4>Every desert area's soil</h4>
        <LookChoicePicker
          label="Desert soil"
          options={desertSoils.choices}
          group="desert"
          picked={look[desertSoils.key] ?? ''}
          titleOf={({ description }) =>
            `${description} Paints every desert area on the course in this soil.`
          }
          onPick={soil => setLook({ [desertSoils.key]: soil })}
        />
        <h4>The rock on it</h4>
        <LookChoicePicker
          label="Rocks"
          options={rockStyles.choices}
          group="rocks"
          picked={look[rockStyles.key] ?? ''}
          titleOf={({ description }) =>
            `${description} Every rock on the course is drawn from this kind.`
          }
          onPick={rock => setLook({ [rockStyles.key]: rock })}
        />
      </div>
    </LookPanel>
  )
}
