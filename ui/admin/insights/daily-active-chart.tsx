import { useMemo, useState } from 'react'
import { type ActiveDay, dailySeries } from './daily-series'
import { formatCount, largest } from './insight-figures'
import styles from './insights.module.css'

const width = 1000
const height = 160
const tallestBar = 156
const guide = '#1e293b'
const bar = '#38bdf8'

export function DailyActiveChart({ daily, days }: { daily: readonly ActiveDay[]; days: number }) {
  const series = useMemo(() => dailySeries(daily, days), [daily, days])
  const [hovered, setHovered] = useState<string | null>(null)
  const top = Math.max(
    1,
    largest(series, ({ installs }) => installs),
  )
  const slot = width / days
  const barWidth = Math.max(1, slot - 2)
  const shown = series.find(({ day }) => day === hovered)

  return (
    <div className={styles.chart}>
      <div className={styles.ends}>
        <span>{formatCount(top)} installs</span>
        <span>
          {shown ? (
            <>
              {shown.day}: <strong>{formatCount(shown.installs)}</strong> active ·{' '}
              {formatCount(shown.signedIn)} signed in · {formatCount(shown.sessions)} sessions
            </>
          ) : (
            'Hover a day'
          )}
        </span>
      </div>
      <svg
        viewBox={`0 0 ${width} ${height}`}
        preserveAspectRatio="none"
        role="img"
        aria-label="Daily active installs"
        className={styles.drawing}
        onPointerLeave={() => setHovered(null)}
      >
        <line x1={0} x2={width} y1={159.5} y2={159.5} stroke={guide} strokeWidth={1} />
        <line
          x1={0}
          x2={width}
          y1={80}
          y2={80}
          stroke={guide}
          strokeWidth={1}
          strokeDasharray="4 4"
        />
        {series.map(({ day, installs }, index) => {
          const tall = (installs / top) * tallestBar
          return (
            <g key={day} onPointerEnter={() => setHovered(day)}>
              <rect x={index * slot} width={slot} height={height} fill="transparent" />
              {installs > 0 && (
                <rect
                  x={index * slot + 1}
                  y={height - tall}
                  width={barWidth}
                  height={tall}
                  rx={Math.min(4, barWidth / 2)}
                  fill={bar}
                  opacity={!shown || day === hovered ? 1 : 0.45}
                />
              )}
            </g>
          )
        })}
      </svg>
      <div className={styles.ends}>
        <span>{series[0]?.day}</span>
        <span>{series.at(-1)?.day}</span>
      </div>
    </div>
  )
}
