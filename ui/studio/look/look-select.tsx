import { useId } from 'react'
import { SelectField } from '../../kit/select-field'
import type { SelectGroup, SelectOption } from '../../kit/select-options'
import styles from './look-controls.module.css'

type LookSelectProps = {
  label: string
  /** What the list is called, if not by its label. */
  name?: string
  title?: string
  value: string
  options: readonly (SelectOption | SelectGroup)[]
  searchable?: boolean
  /** Stands there while the value is none of the options. */
  placeholder?: string
  onPick(value: string): void
}

/** One choice of a look panel, under its label. */
export function LookSelect(props: LookSelectProps) {
  const { label, name = label, title, value, options, placeholder, onPick } = props
  const id = useId()
  return (
    <div className={styles.field} title={title}>
      <label htmlFor={id}>{label}</label>
      <SelectField
        inputId={id}
        aria-label={name}
        value={value}
        options={options}
        isSearchable={props.searchable ?? false}
        placeholder={placeholder}
        onChange={onPick}
      />
    </div>
  )
}
