import { SelectField } from '../../kit/select-field'
import { clubCodeName, clubCodes } from './clubs'

type ClubSelectProps = {
  value: string | null | undefined
  onChange: (code: string) => void
  disabled?: boolean
  className?: string
  menuPortalTarget?: HTMLElement | null
}

const clubOptions = clubCodes.map(code => ({ value: code, label: clubCodeName(code) }))

export function ClubSelect({ value, ...rest }: ClubSelectProps) {
  // A shot of a newer game may have been hit with a club this launcher does not know.
  const unknown = value && !clubCodes.includes(value) ? [{ value, label: value }] : []
  return (
    <SelectField
      aria-label="Club"
      placeholder="Select club…"
      value={value}
      options={[...unknown, ...clubOptions]}
      {...rest}
    />
  )
}
