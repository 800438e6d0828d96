import type { ComponentProps } from 'react'
import { SelectField } from '../kit/select-field'

/** A small select for side panels. Its list lies above the panel, which would cut it off. */
export function CompactSelect({
  title,
  className,
  isSearchable = false,
  ...rest
}: ComponentProps<typeof SelectField> & { title?: string }) {
  return (
    <div title={title} className={className} style={className ? undefined : { width: '100%' }}>
      <SelectField
        size="sm"
        isSearchable={isSearchable}
        menuPortalTarget={document.body}
        {...rest}
      />
    </div>
  )
}
