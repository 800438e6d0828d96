import { Button } from '../kit/button'
import { Menu, MenuItem } from '../kit/menu'

export type Action = {
  label: string
  onClick: () => void
  disabled?: boolean
  title?: string
  danger?: boolean
}

/** What can be done with one row of a list. */
export function ActionsMenu({
  items,
  label = 'Actions',
}: {
  items: readonly Action[]
  label?: string
}) {
  return (
    <Menu align="end" trigger={<Button size="sm">{`${label} ▾`}</Button>}>
      {items.map(({ label, onClick, ...rest }) => (
        <MenuItem key={label} onSelect={onClick} {...rest}>
          {label}
        </MenuItem>
      ))}
    </Menu>
  )
}
