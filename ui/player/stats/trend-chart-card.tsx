import { useId, useState } from 'react'
import { meanOf } from '../shared/averages'
import shared from '../shared/player.module.css'
import { axisBounds, nearestPoint, trendChartStyle, trendX, trendY } from '../shared/trend-chart'
import styles from './trend-chart-card.module.css'

export type TrendPoint = { key: string; value: number; label: string }

type TrendChartCardProps = {
  title: string
  help: string
  /** Oldest first. */
  points: readonly TrendPoint[]
  format: (value: number) => string
  step: number
}

export function TrendChartCard({ title, help, points, format, step }: TrendChartCardProps) {
  const captionId = useId()
  const first = points[0]
  const last = points.at(-1)
  if (!first || !last) {
    return (
      <figure className={styles.card} title={help}>
        <figcaption>{title}</figcaption>
        <p className={shared.note}>Not measured yet.</p>
      </figure>
    )
  }
  const values = points.map(({ value }) => value)
  return (
    <figure className={styles.card} title={help} aria-labelledby={captionId}>
      <figcaption id={captionId} className={shared.heading}>
        {title}
        <span className={shared.subtle}>Average {format(meanOf(values)!)}</span>
      </figcaption>
      <Plot title={title} points={points} format={format} bounds={axisBounds(values, step)} />
      <p className={styles.ends}>
        <span>{first.label}</span>
        {points.length > 1 && <span>{last.label}</span>}
      </p>
    </figure>
  )
}

type PlotProps = Pick<TrendChartCardProps, 'title' | 'points' | 'format'> & {
  bounds: readonly [number, number]
}

function Plot({ title, points, format, bounds }: PlotProps) {
  const [hovered, hover] = useState<string | null>(null)
  const count = points.length
  const found = points.findIndex(({ key }) => key === hovered)
  const isHovered = found >= 0
  const index = isHovered ? found : count - 1
  const shown = points[index]!
  const { width, height, endInset, colour } = trendChartStyle
  const at = (place: number) =>
    `${trendX(place, count).toFixed(1)} ${trendY(points[place]!.value, bounds).toFixed(1)}`

  function pick({ clientX, currentTarget }: React.PointerEvent) {
    const box = currentTarget.getBoundingClientRect()
    if (box.width > 0) hover(points[nearestPoint((clientX - box.left) / box.width, count)]!.key)
  }

  return (
    <>
      <p role="status" className={styles.status}>
        <strong>{format(shown.value)}</strong>{' '}
        <span>
          {!isHovered && 'latest · '}
          {shown.label}
        </span>
      </p>
      <div className={styles.plot}>
        <div className={styles.axis}>
          <span>{format(bounds[1])}</span>
          <span>{format(bounds[0])}</span>
        </div>
        <div
          role="img"
          aria-label={`${title} over your last ${count} measured shots`}
          className={styles.area}
          onPointerDown={pick}
          onPointerMove={pick}
          onPointerLeave={() => hover(null)}
        >
          <svg viewBox={`0 0 ${width} ${height}`} preserveAspectRatio="none" aria-hidden="true">
            <path
              d={`M 0 ${endInset} H ${width} M 0 ${height - endInset} H ${width}`}
              className={styles.grid}
            />
            {isHovered && (
              <path d={`M ${trendX(index, count)} 0 V ${height}`} className={styles.hovered} />
            )}
            {count > 1 && (
              <path
                d={`M ${points.map((_, place) => at(place)).join(' L ')}`}
                className={styles.line}
                stroke={colour}
              />
            )}
          </svg>
          <span
            className={styles.dot}
            style={{
              left: `${(trendX(index, count) / width) * 100}%`,
              top: `${(trendY(shown.value, bounds) / height) * 100}%`,
              background: colour,
            }}
          />
        </div>
      </div>
    </>
  )
}
