import type { LookChoice } from '../../../course/catalogs/look/look-choices'
import { type LookTextureGroup, lookTexture } from '../look-pictures/look-textures'
import styles from './map-panels.module.css'

type LookChoicePickerProps = {
  label: string
  options: readonly LookChoice[]
  group: LookTextureGroup
  picked: string
  onPick(id: string): void
  titleOf(option: LookChoice): string
}

/** Choices to tell by their pictures. */
export function LookChoicePicker(props: LookChoicePickerProps) {
  const { label, options, group, picked, onPick, titleOf } = props
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings the look of a form
    <div role="group" aria-label={label} className={styles.pictures}>
      {options.map(option => (
        <button
          key={option.id}
          type="button"
          aria-pressed={option.id === picked}
          title={titleOf(option)}
          onClick={() => onPick(option.id)}
        >
          <img src={lookTexture(group, option.id)} alt="" />
          {option.label}
        </button>
      ))}
    </div>
  )
}
