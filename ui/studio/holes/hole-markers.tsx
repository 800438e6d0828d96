import { type MouseEvent, memo, type PointerEvent } from 'react'
import type { HoleElement } from '../../../course/draft/card/hole-edits'
import type { LayoutHole } from '../../../server/types/directory-course'
import type { MapScene } from '../../map/map-canvas'
import { layoutElementColour, type TeeColours } from './element-colour'
import styles from './hole-layout-step.module.css'
import { LayoutElementMarker } from './layout-element-marker'
import type { LayoutActions } from './use-layout-editing'

type HoleMarkersProps = MapScene & {
  hole: LayoutHole
  teeColours?: TeeColours
  /** The open hole, whose marks say what they are. */
  active?: boolean
  selectedKey?: string | null
  /** Presses go through to the map. */
  isPlacing: boolean
  /** Where marks lie everywhere, a drag that begins on one pans the map. */
  isFar?: boolean
  actions: LayoutActions
}

const reachPx = 12

export const HoleMarkers = memo(function HoleMarkers(props: HoleMarkersProps) {
  const { hole, teeColours, active = false, selectedKey, px, toScene } = props
  const { isPlacing, isFar = false, actions } = props
  const dropZones = hole.elements.filter(({ kind }) => kind === 'dropZone')
  const take = (element: HoleElement) => {
    if (!active) actions.revealHole(hole.holeNumber)
    actions.selectElement(element.key)
  }
  const pressOf = (element: HoleElement) =>
    !isPlacing && {
      className: active ? styles.movable : styles.pressable,
      onPointerDown(event: PointerEvent<SVGElement>) {
        // So that the click is the mark's own, though the hand moves a little.
        if (isFar) event.currentTarget.setPointerCapture(event.pointerId)
        else if (event.button === 0) {
          take(element)
          actions.startDrag(element, event)
        }
      },
      onClick(event: MouseEvent) {
        if (!isFar) return
        event.stopPropagation()
        take(element)
      },
    }
  const titleOf = (element: HoleElement) => (
    <title>
      {active ? markerTitle(element, dropZones.indexOf(element) + 1) : `Hole ${hole.holeNumber}`}
    </title>
  )
  // Below all marks: a press on one takes that, and only a near miss what is around it.
  const reaches = hole.elements.map(element => {
    const [cx, cy] = toScene(element)
    const circle = { cx, cy, r: reachPx * px, fill: 'transparent' }
    return (
      <circle key={`${element.key} reach`} {...circle} {...pressOf(element)}>
        {titleOf(element)}
      </circle>
    )
  })
  const marks = hole.elements.map(element => {
    const [x, y] = toScene(element)
    const { key, pendingRemoval } = element
    return (
      <g key={key} data-element={key} {...pressOf(element)}>
        <LayoutElementMarker
          element={element}
          x={x}
          y={y}
          px={px}
          colour={layoutElementColour(element, teeColours)}
          selected={active && key === selectedKey}
        />
        {active && pendingRemoval && (
          <path
            d="M-11-11L11 11M-11 11L11-11"
            transform={`translate(${x} ${y}) scale(${px})`}
            stroke="#fb7185"
            strokeWidth={2.5}
            strokeLinecap="round"
            pointerEvents="none"
          />
        )}
        {titleOf(element)}
      </g>
    )
  })
  return [...reaches, ...marks]
})

function markerTitle(element: HoleElement, dropZone: number): string {
  const { kind, label, pinPosition, corrected, pendingRemoval } = element
  if (kind === 'dropZone') return `Drop zone ${dropZone}`
  const name = label || (kind === 'aimPoint' ? 'Aim point' : kind)
  const facts = [name, pinPosition, corrected && 'moved', pendingRemoval && 'removal not published']
  return facts.filter(Boolean).join(' · ')
}
