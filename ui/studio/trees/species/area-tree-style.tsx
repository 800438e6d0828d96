import { treePresetMix } from '../../../../course/catalogs/trees/regional-planting-mixes'
import type { TreeMixEntry } from '../../../../course/catalogs/trees/tree-mix'
import { LookSelect } from '../../look/look-select'
import { mixText } from './mix-entries'
import { MixSection } from './mix-section'
import { presetOfMix, treeStyleOptions } from './tree-style-options'

type AreaTreeStyleProps = {
  /** Null when the area is laid from the course's trees. */
  mix: readonly TreeMixEntry[] | null
  courseMix: readonly TreeMixEntry[]
  /** Whose style it is, such as "This tree area's". */
  label: string
  onChange(mix: TreeMixEntry[] | null): void
}

const courseStyle = 'course'
const areaStyle = 'area-custom'

/** What the trees of an area are laid from. */
export function AreaTreeStyle({ mix, courseMix, label, onChange }: AreaTreeStyleProps) {
  const courseText = mixText(courseMix)
  const text = mixText(mix)
  const own = text === courseText ? undefined : text
  const preset = own && presetOfMix(own)
  const set = (next: TreeMixEntry[]) =>
    onChange(next.length === 0 || mixText(next) === courseText ? null : next)
  const pick = (id: string) => {
    if (id === courseStyle) onChange(null)
    else if (id !== areaStyle) set(treePresetMix(id))
  }
  return (
    <>
      <LookSelect
        label="Tree style"
        name={`${label} tree style`}
        title="Which trees the area is laid from: the course's, a preset, or your own mix"
        value={preset ? preset.id : own ? areaStyle : courseStyle}
        options={[
          { value: courseStyle, label: "The course's trees" },
          ...treeStyleOptions(
            own && !preset
              ? { label: 'Custom' }
              : { label: 'Custom: change a species or weight below', isDisabled: true },
            areaStyle,
          ),
        ]}
        onPick={pick}
      />
      <MixSection
        name={`${label} tree mix`}
        title="Show or hide the species and their weights, to change them"
        mix={mix ?? courseMix}
        onChange={set}
        onReset={own ? () => onChange(null) : undefined}
        resetTitle="Lay from the course's trees again"
      />
    </>
  )
}
