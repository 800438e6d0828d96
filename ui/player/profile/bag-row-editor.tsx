import type { ReactNode } from 'react'
import type { ClubDistance } from '../../../server/types/stats'
import { Button } from '../../kit/button'
import { FormInput } from '../../kit/form-input'
import { onRemoveClick } from '../../kit/second-click'
import { SelectField } from '../../kit/select-field'
import { clubCodeOf, clubIds, clubName } from '../shared/clubs'
import { type BagRow, boostRange, longestLabel, yardageRange } from './bag-rows'
import { putter } from './default-bag'
import styles from './profile-page.module.css'

const yardageSourceOptions = [
  { value: 'custom', label: 'Custom' },
  { value: 'stats', label: 'Use stats' },
] as const

const boostSourceOptions = [
  { value: 'global', label: 'Global' },
  { value: 'custom', label: 'Custom' },
] as const

type BagRowEditorProps = {
  row: BagRow
  /** The clubs of all rows. */
  taken: readonly string[]
  disabled: boolean
  distances: readonly ClubDistance[] | undefined
  isLoadingDistances: boolean
  onClub: (club: string) => void
  onChange: (part: Partial<BagRow>) => void
  onRemove: () => void
}

function clubOptions(own: string, taken: readonly string[]) {
  if (own === putter) return [{ value: putter, label: clubName(putter)! }]
  return clubIds
    .filter(club => club !== putter)
    .map(club => {
      const isDisabled = club !== own && taken.includes(club)
      return { value: club, label: clubName(club)! + (isDisabled ? ' (in bag)' : ''), isDisabled }
    })
}

export function BagRowEditor({
  row,
  taken,
  disabled,
  distances,
  isLoadingDistances,
  onClub,
  onChange,
  onRemove,
}: BagRowEditorProps) {
  const isPutter = row.club === putter
  const name = clubName(row.club) ?? row.club
  const measured = distances?.find(({ club }) => club === clubCodeOf(row.club))
  return (
    <li className={styles.row}>
      <Cell label="Club">
        <SelectField
          aria-label="Club"
          options={clubOptions(row.club, taken)}
          value={row.club}
          disabled={disabled || isPutter}
          onChange={onClub}
        />
      </Cell>
      <Cell label="Name">
        <FormInput
          aria-label={`Name of your ${name}`}
          className={styles.input}
          maxLength={longestLabel}
          autoComplete="off"
          placeholder={name}
          title={`Your own name for this club, shown in place of "${name}" in the game and your stats. Leave it blank to use the standard name.`}
          value={row.labelInput}
          onChange={event => onChange({ labelInput: event.target.value })}
        />
      </Cell>
      <Cell label="Yardage">
        {isPutter ? (
          <span className={styles.fixed}>No yardage</span>
        ) : (
          <>
            <SelectField
              aria-label={`Yardage of your ${name}`}
              isSearchable={false}
              options={yardageSourceOptions}
              value={row.yardageSource}
              disabled={disabled}
              onChange={yardageSource => onChange({ yardageSource })}
            />
            {row.yardageSource === 'stats' ? (
              <span className={styles.fixed}>
                {measured
                  ? `${measured.averageRawCarry ?? '--'} yds (${measured.shotCount})`
                  : isLoadingDistances
                    ? 'Loading...'
                    : distances
                      ? 'No shots yet'
                      : '--'}
              </span>
            ) : (
              <FormInput
                type="number"
                aria-label={`Yards of your ${name}`}
                className={styles.input}
                {...yardageRange}
                step={1}
                value={row.yardageInput}
                onChange={event => onChange({ yardageInput: event.target.value })}
              />
            )}
          </>
        )}
      </Cell>
      <Cell label="Boost">
        <SelectField
          aria-label={`Boost of your ${name}`}
          isSearchable={false}
          options={boostSourceOptions}
          value={row.boostSource}
          disabled={disabled}
          onChange={boostSource => onChange({ boostSource })}
        />
        {row.boostSource === 'custom' && (
          <span className={styles.percent}>
            <FormInput
              type="number"
              aria-label={`Boost of your ${name} in percent`}
              className={styles.input}
              {...boostRange}
              step={1}
              value={row.boostPercentInput}
              onChange={event => onChange({ boostPercentInput: event.target.value })}
            />
            %
          </span>
        )}
      </Cell>
      <Button
        size="sm"
        variant="quiet"
        title="Remove club"
        aria-label={`Remove ${name}`}
        className={isPutter ? styles.hidden : undefined}
        tabIndex={isPutter ? -1 : undefined}
        onClick={onRemoveClick(onRemove)}
      >
        Remove
      </Button>
    </li>
  )
}

/** The label shows above the first row only. */
const Cell = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className={styles.cell}>
    <span className={styles.label}>{label}</span>
    <div className={styles.controls}>{children}</div>
  </div>
)
