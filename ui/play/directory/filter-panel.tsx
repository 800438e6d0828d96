import { Suspense } from 'react'
import { directoryFilterFields, holeCountOptions } from '../../courses/listing-texts'
import { lazyPage } from '../../frame/lazy-page'
import { Button } from '../../kit/button'
import { Field } from '../../kit/field'
import { FormInput } from '../../kit/form-input'
import styles from './course-directory.module.css'
import { directoryToggles, type FilterChoices, noFilters } from './search-filters'

/** The first screen is there without it: it is a third of the page's code. */
const SelectField = lazyPage(async () => ({
  default: (await import('../../kit/select-field')).SelectField,
}))

type Props = {
  choices: FilterChoices
  count: number
  onChange: (choices: Partial<FilterChoices>) => void
}

const holesLabel = (holes: string) =>
  holeCountOptions.find(({ value }) => value === holes)?.label ?? ''

export function FilterPanel({ choices, count, onChange }: Props) {
  const { toggles } = choices
  return (
    <div className={styles.filters}>
      <div className={styles.fields}>
        {directoryFilterFields.map(({ key, label, placeholder }) => (
          <Field key={key} label={label}>
            <FormInput
              value={choices[key]}
              placeholder={placeholder}
              onChange={event => onChange({ [key]: event.target.value })}
            />
          </Field>
        ))}
        <Field label="Holes">
          <Suspense fallback={<FormInput readOnly value={holesLabel(choices.holes)} />}>
            <SelectField
              size="md"
              isSearchable={false}
              value={choices.holes}
              options={holeCountOptions}
              onChange={holes => onChange({ holes })}
            />
          </Suspense>
        </Field>
      </div>
      <div className={styles.toggles}>
        {directoryToggles.map(({ key, label, title }) => {
          const isOn = toggles.includes(key)
          return (
            <button
              key={key}
              type="button"
              className={styles.toggle}
              aria-pressed={isOn}
              title={title}
              onClick={() =>
                onChange({
                  toggles: isOn ? toggles.filter(one => one !== key) : [...toggles, key],
                })
              }
            >
              {label}
            </button>
          )
        })}
        {count > 0 && (
          <Button size="sm" variant="quiet" onClick={() => onChange(noFilters)}>
            Clear
          </Button>
        )}
      </div>
    </div>
  )
}
