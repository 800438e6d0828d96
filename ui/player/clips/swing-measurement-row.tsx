import { useId, useState } from 'react'
import type { SwingMeasurement, SwingNumber } from '../../../server/types/swing-measurement'
import { Table } from '../../kit/table'
import {
  type Figure,
  formatBodyMeasurement,
  formatDegrees,
  formatDegreesPerSecond,
  formatRatio,
  formatSeconds,
  isFigure,
} from '../shared/figures'
import {
  kinematicParts,
  swingMeasurementGroups,
  swingMetricDefinitions,
  swingPositions,
  swingSourceText,
} from '../shared/swing-measurements'
import styles from './swing-measurement-row.module.css'

type Metrics = { metrics: SwingMeasurement }
type MetricsInUnits = Metrics & { inches: boolean }

type Row = { label: string; field: SwingNumber; format: (value: Figure) => string; help?: string }

const figureOf = (metrics: SwingMeasurement, field: SwingNumber): Figure => {
  const value = metrics[field]
  return isFigure(value) ? value : null
}
const isMeasured = (metrics: SwingMeasurement, field: SwingNumber) =>
  figureOf(metrics, field) !== null

const summaryItems: readonly Row[] = [
  { label: 'Tempo', field: 'tempo', format: formatRatio },
  { label: 'Hip turn', field: 'pelvisTurnTop', format: formatDegrees },
  { label: 'Shoulder turn', field: 'thoraxTurnTop', format: formatDegrees },
  { label: 'X-factor', field: 'xFactorTop', format: formatDegrees },
]

export const swingSummaryItems = (metrics: SwingMeasurement): readonly Row[] =>
  summaryItems.filter(({ field }) => isMeasured(metrics, field))

/** One line that opens into everything the cameras measured of a swing. */
export function SwingMeasurementRow({ metrics, inches }: MetricsInUnits) {
  const [isOpen, setOpen] = useState(false)
  const panelId = useId()
  const items = swingSummaryItems(metrics)
  return (
    <>
      <button
        type="button"
        className={styles.strip}
        aria-expanded={isOpen}
        aria-controls={panelId}
        title={
          isOpen
            ? "Hide this shot's swing measurements"
            : "Show all of this shot's swing measurements"
        }
        onClick={() => setOpen(!isOpen)}
      >
        <span className={styles.chevron} aria-hidden="true">
          ▸
        </span>
        Swing
        {items.map(({ label, field, format }) => (
          <span key={field}>
            {label} <strong>{format(figureOf(metrics, field))}</strong>
          </span>
        ))}
        {items.some(({ field }) => field !== 'tempo') && 'at the top'}
      </button>
      <div id={panelId} hidden={!isOpen} className={styles.panels}>
        {isOpen && (
          <>
            <p className={styles.source}>
              {`Measured by your swing cameras (${swingSourceText(metrics.source)}). Angles in degrees; distances in ${inches ? 'inches' : 'centimetres'}, from address.`}
            </p>
            <SwingTimingList metrics={metrics} />
            <BodyMeasurementTable metrics={metrics} inches={inches} />
            <KinematicSequenceTable metrics={metrics} />
          </>
        )}
      </div>
    </>
  )
}

const timingRows: readonly Row[] = [
  {
    label: 'Tempo',
    field: 'tempo',
    format: formatRatio,
    help: 'Backswing time to downswing time.',
  },
  {
    label: 'Backswing',
    field: 'backswingSeconds',
    format: formatSeconds,
    help: 'From address to the top.',
  },
  {
    label: 'Downswing',
    field: 'downswingSeconds',
    format: formatSeconds,
    help: 'From the top to impact.',
  },
  {
    label: 'X-factor stretch',
    field: 'xFactorStretch',
    format: formatDegrees,
    help: 'How much the X-factor grows from the top as the downswing starts.',
  },
]

export function SwingTimingList({ metrics }: Metrics) {
  const rows = timingRows.filter(({ field }) => isMeasured(metrics, field))
  if (rows.length === 0) return null
  return (
    <dl className={styles.timing}>
      {rows.map(({ label, field, format, help }) => (
        <div key={field} title={help}>
          <dt>{label}</dt>
          <dd>{format(figureOf(metrics, field))}</dd>
        </div>
      ))}
    </dl>
  )
}

export function BodyMeasurementTable({ metrics, inches }: MetricsInUnits) {
  const groups = swingMeasurementGroups
    .map(group => ({
      ...group,
      metrics: group.metrics.filter(metric =>
        swingPositions.some(position => isMeasured(metrics, `${metric}${position}`)),
      ),
    }))
    .filter(group => group.metrics.length > 0)
  if (groups.length === 0) return null
  return (
    <Table aria-label="Body measurements" className={styles.table}>
      <thead>
        <tr>
          <th>Measurement</th>
          {swingPositions.map(position => (
            <th key={position} data-number>
              {position}
            </th>
          ))}
        </tr>
      </thead>
      {groups.map(group => (
        <tbody key={group.title}>
          <tr>
            <th colSpan={4} scope="rowgroup" className={styles.group}>
              {group.title}
            </th>
          </tr>
          {group.metrics.map(metric => {
            const { label, help } = swingMetricDefinitions[metric]
            return (
              <tr key={metric} title={help}>
                <td>{label}</td>
                {swingPositions.map(position => (
                  <td key={position} data-number>
                    {formatBodyMeasurement(
                      metric,
                      figureOf(metrics, `${metric}${position}`),
                      inches,
                    )}
                  </td>
                ))}
              </tr>
            )
          })}
        </tbody>
      ))}
    </Table>
  )
}

export function KinematicSequenceTable({ metrics }: Metrics) {
  const rows = kinematicParts
    .map(({ key, name }) => ({
      name,
      speed: figureOf(metrics, `${key}PeakDegreesPerSecond`),
      seconds: figureOf(metrics, `${key}PeakSecondsBeforeImpact`),
    }))
    .filter(({ speed, seconds }) => speed !== null || seconds !== null)
  if (rows.length === 0) return null
  return (
    <Table aria-label="Kinematic sequence" className={styles.table}>
      <thead>
        <tr>
          <th title="Each part's fastest turn, and how long before impact it came">
            Kinematic sequence
          </th>
          <th data-number>Peak speed</th>
          <th data-number>Before impact</th>
        </tr>
      </thead>
      <tbody>
        {rows.map(({ name, speed, seconds }) => (
          <tr key={name}>
            <td>{name}</td>
            <td data-number>{formatDegreesPerSecond(speed)}</td>
            <td data-number>{formatSeconds(seconds)}</td>
          </tr>
        ))}
      </tbody>
    </Table>
  )
}
