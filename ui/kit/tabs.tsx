import { Tabs as Primitive } from 'radix-ui'
import type { ReactNode } from 'react'
import styles from './tabs.module.css'

type TabsProps<Id extends string> = {
  /** What the tabs choose between, for a screen reader. */
  label: string
  value: Id
  onChange: (id: Id) => void
  tabs: readonly { id: Id; label: ReactNode; disabled?: boolean; content: ReactNode }[]
  className?: string
}

export function Tabs<Id extends string>({
  label,
  value,
  onChange,
  tabs,
  className,
}: TabsProps<Id>) {
  return (
    <Primitive.Root
      value={value}
      onValueChange={next => onChange(next as Id)}
      className={className}
    >
      <Primitive.List aria-label={label} className={styles.list}>
        {tabs.map(tab => (
          <Primitive.Trigger
            key={tab.id}
            value={tab.id}
            disabled={tab.disabled}
            className={styles.tab}
          >
            {tab.label}
          </Primitive.Trigger>
        ))}
      </Primitive.List>
      {tabs.map(tab => (
        <Primitive.Content key={tab.id} value={tab.id} className={styles.content}>
          {tab.content}
        </Primitive.Content>
      ))}
    </Primitive.Root>
  )
}
