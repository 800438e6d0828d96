import { bunkerSands } from '../../../course/catalogs/look/look-choices'
import {
  type BunkerStyleId,
  bunkerRanges,
  bunkerStyles,
} from '../../../course/catalogs/surfaces/bunker-styles'
import {
  type GroundSetting,
  groundSettingDefaults,
  resolveGroundSettings,
} from '../../../course/catalogs/surfaces/ground-settings'
import { groundSettingsOf } from '../../../course/draft/shapes/ground-settings-of'
import { setGroundSetting } from '../../../course/draft/shapes/set-ground-setting'
import { commonBunker } from '../../../course/draft/shapes/shape-keys'
import type { PreparedSources } from '../../../course/sources/document/prepared-sources'
import { Button } from '../../kit/button'
import type { CourseMapEditor } from '../map/course-map-editor'
import type { MapPanelProps } from '../map/map-panel-props'
import {
  applyEdits,
  clearForCourse,
  clearForShapes,
  effectiveLooks,
  newId,
  pointListsOf,
  setForShapes,
} from './ground-setting-edits'
import { LookChoicePicker } from './look-choice-picker'
import { LookPanel } from './look-panel'
import { LookSelect } from './look-select'
import { LookSlider } from './look-slider'
import styles from './map-panels.module.css'

const styleOptions = Object.entries(bunkerStyles).map(([value, { label }]) => ({ value, label }))
const [styleKey, lipKey, depthKey] = ['bunkers.style', 'bunkers.lipCm', 'bunkers.extraDepthM']

const extraDepthText =
  "Digs the whole sand floor deeper (positive) or raises it (negative) from the bunker as it stands: on surveyed (LiDAR) ground its real hollow, slopes and bowls kept; elsewhere the style's own dig. The rim and the lip stay, and a raised floor never rises above the lip's foot"

function styleHelp(style: BunkerStyleId): string {
  const { help, lipCm, depthM } = bunkerStyles[style]
  return `${help} Usually a ${lipCm.min}-${lipCm.max} cm lip, dug ${depthM} m deep.`
}

export function BunkerStylePanel({ course, selection }: MapPanelProps) {
  const { sources, shapes, look } = course
  if (!sources || !shapes) return null
  const every = pointListsOf(shapes, ({ surface }) => surface === 'sand')
  const selected = pointListsOf(
    shapes,
    ({ id, surface }) => surface === 'sand' && selection.ids.includes(id),
  )
  const looks = effectiveLooks(sources)
  const stored = groundSettingsOf(sources)
  const settings = resolveGroundSettings(stored, groundSettingDefaults(look.ground))
  const hasCourseStyle = stored.some(({ key, shape, value }) => key === styleKey && !shape && value)
  const isOwn = selected.length > 0
  const lookOf = (id = '') => settings.bunker(looks.get(id))
  const shown = lookOf(isOwn ? selected[0] : commonBunker(sources, every))
  const isMixed = (part: keyof typeof shown) =>
    selected.some(id => lookOf(id)[part] !== shown[part])
  const [these, possessive] =
    selected.length > 1 ? ['these bunkers', "These bunkers'"] : ['this bunker', "This bunker's"]
  const ownDigCleared = (now: PreparedSources) =>
    clearForShapes(now, [styleKey, lipKey, depthKey], selected)
  const set = (key: string, value: GroundSetting['value']) =>
    applyEdits(course, now =>
      isOwn ? setForShapes(now, key, value, selected) : setGroundSetting(now, key, value, newId),
    )
  /** The lip of the new style takes the place of one that was set. */
  const setStyle = (style: string) =>
    applyEdits(course, now => {
      if (!isOwn) {
        return [
          ...setGroundSetting(now, styleKey, style, newId),
          ...clearForCourse(now, lipKey, every),
        ]
      }
      const withLip = selected.filter(id => effectiveLooks(now).get(id)?.bunkerLipCm !== undefined)
      return [
        ...setForShapes(now, styleKey, style, selected),
        ...setForShapes(now, lipKey, null, withLip),
      ]
    })
  const help = styleHelp(shown.style)
  const title = !isOwn
    ? 'Bunker style'
    : selected.length > 1
      ? `These ${selected.length} bunkers`
      : 'This bunker'
  return (
    <LookPanel name="The bunkers' style" title={title} tour="bunker-style">
      <LookSelect
        label={isOwn ? 'Style' : 'Every bunker'}
        name={isOwn ? `${possessive} style` : "Every bunker's style"}
        title={isOwn ? undefined : help}
        value={isMixed('style') ? '' : shown.style}
        options={styleOptions}
        placeholder="Several styles"
        onPick={setStyle}
      />
      {!isMixed('style') && <p className={styles.hint}>{help}</p>}
      <LookSlider
        key={`lip ${selected}`}
        label="Lip height"
        title={
          !isOwn
            ? "How high the turf's lip stands over the sand, for every bunker on the course's style"
            : selected.length > 1
              ? "How high these bunkers' lips stand over their sand"
              : "How high this bunker's lip stands over its sand"
        }
        value={shown.lipCm}
        mixed={isMixed('lipCm')}
        {...bunkerRanges.lipCm}
        unit="cm"
        onSet={value => set(lipKey, value)}
      />
      <LookSlider
        key={`depth ${selected}`}
        label="Extra depth"
        title={`${extraDepthText}, for ${isOwn ? these : 'every bunker'}`}
        value={shown.extraDepthM}
        mixed={isMixed('extraDepthM')}
        {...bunkerRanges.extraDepthM}
        unit="m"
        onSet={value => set(depthKey, value)}
      />
      {!isOwn ? (
        <>
          <p className={styles.hint}>Select a bunker to give it a style or depth of its own.</p>
          <BunkerSandPicker course={course} />
        </>
      ) : ownDigCleared(sources).length > 0 ? (
        <Button
          size="sm"
          title={`Dig ${these} in ${hasCourseStyle ? "the course's" : selected.length > 1 ? "their region's" : "its region's"} style`}
          onClick={() => applyEdits(course, ownDigCleared)}
        >
          {hasCourseStyle ? "Course's style" : "Region's style"}
        </Button>
      ) : (
        <p className={styles.hint}>
          Dug in {hasCourseStyle ? "the course's" : "its region's"} style. Select nothing to set
          every bunker's.
        </p>
      )}
    </LookPanel>
  )
}

function BunkerSandPicker({ course: { look, setLook } }: { course: CourseMapEditor }) {
  const { key, choices } = bunkerSands
  return (
    <div className={styles.group}>
      <h4>Every bunker's sand</h4>
      <LookChoicePicker
        label="The bunkers' sand"
        options={choices}
        group="sand"
        picked={look[key] || 'whiteSilica'}
        titleOf={({ description }) => description}
        onPick={sand => setLook({ [key]: sand })}
      />
    </div>
  )
}
