import type { SelectGroup, SelectOption } from '../../kit/select-options'
import type { HelpTopic } from '../../map/help-popover'
import { CompactSelect } from '../compact-select'
import { Labelled } from './fields'
import { mixedOption, mixedValue } from './shape-edits'

type MixedSelectProps = {
  label: string
  topic?: HelpTopic
  title: string
  value: string
  /** The shapes hold different values. */
  mixed?: boolean
  options: readonly (SelectOption | SelectGroup)[]
  onChange: (value: string) => void
}

export function MixedSelect({
  label,
  topic,
  title,
  value,
  mixed,
  options,
  onChange,
}: MixedSelectProps) {
  return (
    <Labelled label={label} topic={topic}>
      <CompactSelect
        aria-label={label}
        title={title}
        value={mixed ? mixedValue : value}
        options={mixed ? [mixedOption, ...options] : options}
        onChange={chosen => chosen !== mixedValue && onChange(chosen)}
      />
    </Labelled>
  )
}
