import { type BagLabels, clubLabelText } from '../shared/bag'
import { clubChartColour } from '../shared/clubs'
import shared from '../shared/player.module.css'
import styles from './range-session.module.css'

type ClubLegendChipProps = {
  clubCode: string
  shotCount: number
  active: boolean
  onClick: () => void
  labels: BagLabels
}

export const ClubLegendChip = ({
  clubCode,
  shotCount,
  active,
  onClick,
  labels,
}: ClubLegendChipProps) => (
  <button type="button" className={shared.chip} aria-pressed={active} onClick={onClick}>
    <ClubDot clubCode={clubCode} />
    {`${clubLabelText(clubCode, labels)} (${shotCount})`}
  </button>
)

export const ClubDot = ({ clubCode }: { clubCode: string }) => (
  <span
    className={styles.dot}
    style={{ background: clubChartColour(clubCode) }}
    aria-hidden="true"
  />
)
