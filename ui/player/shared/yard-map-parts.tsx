/** The pieces of which maps of landed shots are made. */
import type { ReactNode } from 'react'
import type { Landing, YardView } from './yard-map'
import styles from './yard-map.module.css'

type Marker = 'circle' | 'square'

/** Distance rings, the offline grid and the tee, with the shots between them. */
export function YardMap({
  view,
  label,
  children,
}: {
  view: YardView
  label: string
  children: ReactNode
}) {
  return (
    <svg
      role="img"
      aria-label={label}
      viewBox={`${view.left} ${view.top} ${view.width} ${view.height}`}
      className={styles.map}
    >
      <YardGrid view={view} />
      {children}
      <YardWords view={view} />
    </svg>
  )
}

/** One text: the outline of a second one would cut into the last digit. */
const yardsText = (yards: number) => `${yards}y`

function offlinesOf({ left, width }: YardView): number[] {
  const reach = Math.floor(Math.max(Math.abs(left), Math.abs(left + width)) / 10)
  return Array.from({ length: reach }, (_, index) => 10 * (index + 1)).flatMap(x => [-x, x])
}

function YardGrid({ view }: { view: YardView }) {
  const { top, height, rings, line } = view
  const bottom = top + height
  const dashes = `${3 * line} ${3 * line}`
  const offlines = offlinesOf(view)
  return (
    <g className={styles.grid}>
      {rings.map(ring => (
        <circle key={ring} r={ring} strokeWidth={line} strokeDasharray={dashes} />
      ))}
      <line x1={0} x2={0} y1={top} y2={bottom} strokeWidth={line} opacity={0.6} />
      {offlines.map(x => (
        <line
          key={x}
          x1={x}
          x2={x}
          y1={top}
          y2={bottom}
          strokeWidth={0.6 * line}
          strokeDasharray={dashes}
          opacity={0.35}
        />
      ))}
    </g>
  )
}

/** After the lines and the shots, which would hide them. */
function YardWords({ view }: { view: YardView }) {
  const { top, rings, text } = view
  const offlines = offlinesOf(view)
  return (
    <g className={styles.grid}>
      {offlines
        .filter(x => x % 20 !== 0)
        .map(x => (
          <text
            key={x}
            x={x}
            y={top + 0.3 * text}
            fontSize={0.85 * text}
            strokeWidth={0.35 * text}
            textAnchor="middle"
            dominantBaseline="hanging"
          >
            {yardsText(Math.abs(x))}
          </text>
        ))}
      {rings.map(ring => (
        <text
          key={ring}
          // A ring at the top edge has its own beneath those there.
          y={ring > -top ? -ring : Math.max(-ring, top + 2.2 * text)}
          fontSize={text}
          strokeWidth={0.35 * text}
          textAnchor="middle"
        >
          {yardsText(ring)}
        </text>
      ))}
    </g>
  )
}

export function Tee({ view: { dot, line, text } }: { view: YardView }) {
  return (
    <g className={styles.tee}>
      <circle r={0.8 * dot} strokeWidth={0.5 * line} />
      <text
        y={1.5 * dot}
        fontSize={text}
        strokeWidth={0.35 * text}
        textAnchor="middle"
        dominantBaseline="hanging"
      >
        Tee
      </text>
    </g>
  )
}

/** There can be thousands, so what they have in common is said once. */
export function ShotMarks({
  shots,
  marker = 'circle',
  colour,
  view: { dot, line },
}: {
  shots: readonly (Landing & { id: string })[]
  marker?: Marker
  colour: string
  view: YardView
}) {
  // As large to the eye as the circle.
  const side = 1.77 * dot
  // Where many lie on each other, they still show how close, and what is behind them.
  const opacity = Math.max(0.25, Math.min(1, 100 / shots.length))
  return (
    <g
      fill={colour}
      fillOpacity={opacity}
      strokeOpacity={opacity}
      strokeWidth={0.5 * line}
      className={styles.shots}
    >
      {shots.map(({ id, x, y }) =>
        marker === 'circle' ? (
          <circle key={id} cx={x} cy={y} r={dot} />
        ) : (
          <rect key={id} x={x - side / 2} y={y - side / 2} width={side} height={side} />
        ),
      )}
    </g>
  )
}

/**
 * Drawn over the shot's own mark, which it covers: pointing at a shot then draws
 * one circle instead of thousands.
 */
export function HighlightedShot({
  at,
  colour,
  view: { dot, line },
}: {
  at: Landing | undefined
  colour: string
  view: YardView
}) {
  if (!at) return null
  return (
    <circle
      cx={at.x}
      cy={at.y}
      r={1.8 * dot}
      fill={colour}
      stroke="#ffffff"
      strokeWidth={1.5 * line}
      data-highlighted
    />
  )
}

export type Spread = { centre: Landing; offline: number; carry: number }

const smallestRadius = 3
const ellipse = ({ centre, offline, carry }: Spread) => ({
  cx: centre.x,
  cy: centre.y,
  rx: Math.max(offline, smallestRadius),
  ry: Math.max(carry, smallestRadius),
})

export const SpreadArea = ({ spread, colour }: { spread: Spread; colour: string }) => (
  <ellipse {...ellipse(spread)} fill={colour} opacity={0.12} />
)

/** A dark line under the coloured one keeps it visible above the shots. */
export function SpreadOutline({
  spread,
  colour,
  view: { line },
  dashed = false,
}: {
  spread: Spread
  colour: string
  view: YardView
  dashed?: boolean
}) {
  return (
    <g fill="none">
      <ellipse
        {...ellipse(spread)}
        className={styles.under}
        opacity={0.85}
        strokeWidth={4 * line}
      />
      <ellipse
        {...ellipse(spread)}
        stroke={colour}
        strokeWidth={2.4 * line}
        strokeDasharray={dashed ? `${6 * line} ${3 * line}` : undefined}
      />
    </g>
  )
}

export const MapPlaceholder = ({ children }: { children: ReactNode }) => (
  <p className={styles.placeholder}>{children}</p>
)
