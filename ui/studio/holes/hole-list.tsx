import {
  type ComponentProps,
  memo,
  type Ref,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import type { DirectoryHoleLayout } from '../../../server/types/directory-course'
import { useDraft } from '../../draft/use-draft'
import { failureText } from '../../frame/failure-text'
import { Button } from '../../kit/button'
import { toggled } from '../../kit/toggled'
import { HelpPopover } from '../../map/help-popover'
import { SidebarFoldButton } from '../../map/studio-sidebar'
import { layoutElementColour } from './element-colour'
import { HoleCard } from './hole-card'
import { HoleDragHandle } from './hole-drag-handle'
import styles from './hole-list.module.css'
import { placingWords } from './placing'
import { PracticeHoleCard } from './practice-hole-card'
import { indexDuringDrag } from './row-drag'
import type { HeightmapSlope } from './use-heightmap-slope'
import { type DragGrip, useHoleDragList } from './use-hole-drag-list'
import type { LayoutEditing } from './use-layout-editing'

type HoleListProps = {
  layout: DirectoryHoleLayout
  editing: LayoutEditing
  slope: HeightmapSlope
}

/** Pars and yardages are shown at once. */
const showsOnceSubmitted = (change: DraftChange) =>
  change.op === 'field'
    ? change.table === 'tees' && ['name', 'colorHex', 'isCombo'].includes(change.field)
    : ['addHoles', 'addTee', 'removeTee'].includes(change.op)

/** Every hole with what stands on it; a dragged hole plays under the number of its new place. */
export function HoleList({ layout, editing, slope }: HoleListProps) {
  const { actions, holes, activeHole, selectedKey, placing, cursor, reveal, isPractice } = editing
  const [expanded, setExpanded] = useState<ReadonlySet<number>>(new Set([1]))
  const [failure, setFailure] = useState<string | null>(null)
  const [revealed, setRevealed] = useState<typeof reveal>(null)
  /** The hole that is scrolled into view: one that unfolds at the bottom would stay out of sight. */
  const [opened, setOpened] = useState(reveal)
  if (reveal && reveal !== revealed) {
    setRevealed(reveal)
    setOpened(reveal)
    setExpanded(new Set([reveal.holeNumber]))
  }
  const canRenumber = !isPractice && holes.length > 1
  const { list, isDragging, grips, row } = useHoleDragList(
    holes.length,
    (from, to) => {
      const after = (number: number) => {
        const index = holes.findIndex(({ holeNumber }) => holeNumber === number)
        return holes[indexDuringDrag(index, { from, to })]?.holeNumber ?? number
      }
      try {
        actions.moveHole(from, to)
        setExpanded(before => new Set([...before].map(after)))
        setFailure(null)
      } catch (error) {
        setFailure(failureText(error, 'The new hole numbers could not be kept'))
      }
    },
    !canRenumber,
  )
  const shown = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (opened) shown.current?.scrollIntoView({ behavior: 'smooth', block: 'nearest' })
  }, [opened])

  const { tees, teeColors } = layout
  const teeRows = useMemo(
    () =>
      (tees ?? []).map(name => ({
        name,
        colour: layoutElementColour({ kind: 'teeBox', label: name }, teeColors),
      })),
    [tees, teeColors],
  )
  const toggle = useCallback((holeNumber: number) => {
    setExpanded(before => toggled(before, holeNumber))
    setOpened({ holeNumber })
  }, [])
  const configured = holes.filter(({ elements }) => elements.length > 0).length
  const isCardAhead = useDraft(({ lines }) =>
    lines.some(({ change }) => showsOnceSubmitted(change)),
  )

  return (
    <div className={styles.panel}>
      {placing && (
        <div className={styles.placing}>
          <div role="status">
            <span className={styles.pulse} aria-hidden="true" />
            <span>
              Click the map to place {placingWords(placing, isPractice)}
              {!isPractice && ` for Hole ${placing.holeNumber}`}
            </span>
            <Button size="sm" title="Stop placing" onClick={actions.stopPlacing}>
              {placing.type === 'pin' ? 'Done (Esc)' : 'Cancel (Esc)'}
            </Button>
          </div>
        </div>
      )}
      <header className={styles.header}>
        <div>
          <h2>
            {isPractice ? 'Practice tees and targets' : 'Hole Layouts'}
            <HelpPopover topic="holeElements" />
          </h2>
          <p>
            {isPractice
              ? 'Hitting spots, each with the target it plays to'
              : `${configured}/${holes.length} holes configured`}
          </p>
        </div>
        {!isPractice && <span className={styles.count}>{configured}</span>}
        <SidebarFoldButton />
      </header>
      {failure && (
        <p role="alert" className={styles.failure}>
          {failure}
        </p>
      )}
      {holes.length === 0 && <p className={styles.none}>This course has no holes yet.</p>}
      {isCardAhead && (
        <p className={styles.none}>
          What you have changed of the card's holes and tees shows here once it is submitted. New
          ones can then be placed.
        </p>
      )}
      <div ref={list} className={styles.rows} data-sorting={isDragging ? '' : undefined}>
        {holes.map((hole, index) => {
          const { holeNumber } = hole
          const { place, lifted, offset } = row(index)
          const card = holes[place] ?? hole
          const isPlacingHere = placing?.holeNumber === holeNumber
          const isSelectedHere = hole.elements.some(({ key }) => key === selectedKey)
          return (
            <HoleRow
              key={holeNumber}
              ref={opened?.holeNumber === holeNumber ? shown : undefined}
              index={index}
              place={place}
              lifted={lifted}
              offset={offset}
              isPractice={isPractice}
              hole={hole}
              active={holeNumber === activeHole}
              expanded={expanded.has(holeNumber)}
              onToggle={toggle}
              selectedKey={isSelectedHere ? selectedKey : null}
              placing={isPlacingHere ? placing : null}
              slope={slope}
              actions={actions}
              number={card.holeNumber}
              par={card.par}
              cardYardages={card.cardYardages}
              tees={teeRows}
              cursor={isPlacingHere && placing.type === 'pin' ? cursor : null}
              hasCanvas={!!layout.canvas}
              grip={canRenumber ? grips[index] : undefined}
            />
          )
        })}
      </div>
    </div>
  )
}

type HoleRowProps = Omit<ComponentProps<typeof HoleCard>, 'handle'> & {
  ref?: Ref<HTMLDivElement>
  index: number
  place: number
  lifted: boolean
  offset: number
  isPractice: boolean
  grip?: DragGrip
}

/** While a marker is dragged on the map, only its own hole is drawn again. */
const HoleRow = memo(function HoleRow(props: HoleRowProps) {
  const { ref, index, place, lifted, offset, isPractice, grip, ...card } = props
  return (
    <div
      ref={ref}
      className={styles.row}
      style={offset === 0 ? undefined : { transform: `translateY(${offset}px)` }}
      data-row-index={index}
      data-place={place}
      data-dragging={lifted ? '' : undefined}
    >
      {isPractice ? (
        <PracticeHoleCard {...card} />
      ) : (
        <HoleCard
          {...card}
          handle={grip && <HoleDragHandle grip={grip} lifted={lifted} number={card.number} />}
        />
      )}
    </div>
  )
})
