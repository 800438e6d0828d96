import type { ReactNode } from 'react'
import { type CourseStyle, lookTreeMix } from '../../../../course/catalogs/look/course-look'
import {
  regionalPlantingMixes,
  treePresetMix,
} from '../../../../course/catalogs/trees/regional-planting-mixes'
import { formatTreeMix, type TreeMixEntry } from '../../../../course/catalogs/trees/tree-mix'
import { LookPanel } from '../../look/look-panel'
import { LookSelect } from '../../look/look-select'
import type { CourseMapEditor } from '../../map/course-map-editor'
import styles from '../tree-panels.module.css'
import { mixText } from './mix-entries'
import { MixSection } from './mix-section'
import { customStyle, presetLabel, treeStyleOptions } from './tree-style-options'

type CourseTreeStyleProps = {
  course: Pick<CourseMapEditor, 'look' | 'lookChanges' | 'setLook'>
  children?: ReactNode
}

export const courseTreeMix = (look: CourseStyle): TreeMixEntry[] =>
  lookTreeMix(look) ?? treePresetMix(look.treePreset ?? '')

/** What every tree of the course is planted from, unless it has a species of its own. */
export function CourseTreeStylePanel({ course, children }: CourseTreeStyleProps) {
  const { look, lookChanges, setLook } = course
  const own = lookTreeMix(look)
  const { treePreset: preset = '', treeMix = '' } = look
  const isDrafted = 'treePreset' in lookChanges || 'treeMix' in lookChanges
  const note = own
    ? "The course's own mix, in your draft or as approved."
    : isDrafted && 'Picked for this course, in your draft.'

  const setMix = (mix: TreeMixEntry[]) => {
    const isPreset = mix.length === 0 || mixText(mix) === mixText(treePresetMix(preset))
    const text = isPreset ? '' : formatTreeMix(mix)!
    if (text || treeMix) setLook({ treeMix: text })
  }
  const pick = (id: string) => {
    if (id !== customStyle) setLook({ treePreset: id, ...(treeMix && { treeMix: '' }) })
  }
  return (
    <LookPanel name="The course's trees" title="Course trees" tour="biome-settings">
      <LookSelect
        label="Tree style"
        name="The course's tree style"
        title="Which trees every tree on the course is planted from, unless one has its own: a preset (a desert's holds its cacti and scrub too), or your own mix of it"
        value={own ? customStyle : presetLabel(preset) ? preset : regionalPlantingMixes[0]!.id}
        options={treeStyleOptions(
          own
            ? { label: `Custom (from ${presetLabel(preset) ?? 'a preset'})` }
            : { label: 'Custom: change a species or weight below', isDisabled: true },
        )}
        onPick={pick}
      />
      {note && <p className={styles.note}>{note}</p>}
      <MixSection
        name="The course's tree mix"
        title="Show or hide the style's species and their weights, to change them"
        mix={courseTreeMix(look)}
        onChange={setMix}
        onReset={own && (() => setLook({ treeMix: '' }))}
        resetTitle="Plant from the preset's own mix again"
      />
      {children}
    </LookPanel>
  )
}
