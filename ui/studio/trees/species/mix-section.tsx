import { type ComponentProps, useState } from 'react'
import styles from '../tree-panels.module.css'
import { TreeMixEditor } from './tree-mix-editor'

type MixSectionProps = ComponentProps<typeof TreeMixEditor> & {
  /** What the group of fields is called. */
  name: string
  title: string
}

/** The mix behind a tree style, which is in the way until it is asked for. */
export function MixSection({ name, title, ...editor }: MixSectionProps) {
  const [isOpen, setOpen] = useState(false)
  return (
    <details
      className={styles.section}
      open={isOpen}
      onToggle={event => setOpen(event.currentTarget.open)}
    >
      <summary title={title}>Species and weights</summary>
      {isOpen && (
        <fieldset aria-label={name}>
          <TreeMixEditor {...editor} />
        </fieldset>
      )}
    </details>
  )
}
