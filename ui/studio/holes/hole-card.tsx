import { memo, type ReactNode } from 'react'
import type { HoleElement } from '../../../course/draft/card/hole-edits'
import type { LayoutHole } from '../../../server/types/directory-course'
import type { LatLon } from '../../../server/types/place'
import { CompactSelect } from '../../editor/compact-select'
import { classNames } from '../../kit/class-names'
import { HelpPopover } from '../../map/help-popover'
import {
  AddButton,
  AimIcon,
  type CardBodyProps,
  CardFrame,
  type CardProps,
  Dot,
  ElementRow,
  PinIcon,
  Slope,
} from './card-parts'
import { DropZoneList } from './drop-zone-list'
import { layoutElementColour } from './element-colour'
import styles from './hole-card.module.css'
import { pinColour, pinDayOptions, pinPositionOptions } from './pin-choices'
import type { HeightmapSlope } from './use-heightmap-slope'

type TeeRow = { name: string; colour: string }

type BodyProps = CardBodyProps & {
  tees: readonly TeeRow[]
  /** While a pin is placed here. */
  cursor: LatLon | null
  hasCanvas: boolean
}

type HoleCardProps = CardProps &
  BodyProps & {
    /** While holes are dragged, those of the place it would take. */
    number: number
    par: number | null
    cardYardages: LayoutHole['cardYardages']
    handle: ReactNode
  }

const selectHint = 'Click to select, then drag on the map to move'

export function HoleCard(props: HoleCardProps) {
  const { active, expanded, onToggle, number, par, cardYardages, handle, ...body } = props
  const yards = shownYardage({ ...body.hole, cardYardages })
  return (
    <CardFrame
      {...{ active, expanded, onToggle, handle }}
      hole={body.hole}
      actions={body.actions}
      name={`Hole ${number}`}
      title="Show this hole's tees, aim point, pins and drop zones"
      badges={
        <>
          {par ? (
            <span className={styles.badge} title="Par, from the scorecard">
              par {par}
            </span>
          ) : null}
          {yards ? <span className={styles.badge}>{yards} yds</span> : null}
        </>
      }
    >
      <HoleCardBody {...body} />
    </CardFrame>
  )
}

const measuredYards = ({ yardages }: LayoutHole, tee: string | null | undefined) =>
  yardages?.find(row => row.tee === (tee ?? ''))?.yards

/** Of the longest tee: the scorecard's, else as measured. */
function shownYardage(hole: LayoutHole): number | undefined {
  const { cardYardages, elements } = hole
  let longest: { length: number; yards?: number } | undefined
  for (const { kind, label } of elements) {
    if (kind !== 'teeBox') continue
    const [card, measured] = [cardYardages[label ?? ''], measuredYards(hole, label)]
    const length = measured ?? card ?? 0
    if (!longest || length > longest.length) longest = { length, yards: card ?? measured }
  }
  return longest?.yards
}

const HoleCardBody = memo(function HoleCardBody(props: BodyProps) {
  const { hole, tees, selectedKey, placing, cursor, slope, hasCanvas, actions } = props
  const ofKind = (kind: HoleElement['kind']) => hole.elements.filter(one => one.kind === kind)
  const pins = ofKind('pin')
  const [aimPoint] = ofKind('aimPoint')
  const add = { hole, placing, actions }
  const rowOf = ({ key }: HoleElement) => ({
    selected: key === selectedKey,
    onSelect: () => actions.selectElement(key),
    onRemove: () => actions.deleteLayoutElement(key),
  })
  return (
    <>
      <section>
        <h4>Tee Boxes</h4>
        {tees.length === 0 && (
          <p className={styles.hint}>
            No tees on the card. Add them on the Tees & yardages step and submit them: then they can
            be placed here.
          </p>
        )}
        {tees.map(({ name, colour }) => {
          const tee = ofKind('teeBox').find(({ label }) => label === name)
          const card = hole.cardYardages[name]
          if (tee) {
            return (
              <ElementRow
                key={name}
                {...rowOf(tee)}
                title="Click to select, drag on the map to move"
                removeTitle="Remove tee box"
                removeLabel={`Remove the ${name} tee box`}
              >
                <Dot colour={colour} />
                <span className={styles.label}>{name}</span>
                <TeeYards card={card} measured={measuredYards(hole, name)} />
              </ElementRow>
            )
          }
          const hint = `Click to place the ${name} tee on the map`
          return (
            <AddButton
              key={name}
              wide
              type="teeBox"
              label={name}
              title={card ? `${hint} — the card has it at ${card} yds` : hint}
              {...add}
            >
              <Dot colour={colour} />
              <span className={styles.label}>+ Add {name}</span>
              {card ? <span>{card} yds</span> : null}
            </AddButton>
          )
        })}
        {ofKind('teeBox')
          .filter(({ label }) => tees.every(({ name }) => name !== label))
          .map(tee => (
            <ElementRow
              key={tee.key}
              {...rowOf(tee)}
              title="Click to select, drag on the map to move"
              removeTitle="Remove tee box"
              removeLabel={`Remove the ${tee.label} tee box`}
            >
              <Dot colour={layoutElementColour(tee)} />
              <span className={styles.label}>{tee.label}</span>
              <span>not on the card</span>
            </ElementRow>
          ))}
      </section>
      {hole.par !== 3 && (
        <section>
          <h4>
            Aim Point
            {!aimPoint && (
              <AddButton type="aimPoint" title="Place the aim point on the map" {...add} />
            )}
          </h4>
          {aimPoint ? (
            <ElementRow {...rowOf(aimPoint)} title={selectHint} removeTitle="Remove the aim point">
              <AimIcon />
              <span className={styles.label}>Landing Zone</span>
            </ElementRow>
          ) : (
            <p className={styles.hint}>Click + Add to place aim point</p>
          )}
        </section>
      )}
      <section>
        <h4>
          Pins <HelpPopover topic="pins" />
          <AddButton type="pin" title="Place a pin on the green" {...add} />
        </h4>
        {cursor && (
          <p className={styles.ghost}>
            Placing a pin… <SlopeAtCursor at={cursor} slope={slope} hasCanvas={hasCanvas} />
          </p>
        )}
        {pins.map((pin, index) => (
          <ElementRow
            key={pin.key}
            {...rowOf(pin)}
            title={selectHint}
            removeTitle={`Remove pin ${index + 1}`}
            below={
              <>
                <PinChoices
                  pin={pin}
                  name={`Pin ${index + 1}`}
                  retag={actions.updateLayoutElement}
                />
                <SharedDay pins={pins} index={index} />
              </>
            }
          >
            <PinIcon colour={pinColour(pin.pinPosition)} />
            <span className={styles.label}>Pin {index + 1}</span>
            <PinSlope pin={pin} slope={slope} />
          </ElementRow>
        ))}
        {pins.length === 0 && <p className={styles.hint}>Click + Add to place pin positions</p>}
      </section>
      <DropZoneList {...{ hole, placing, selectedKey, actions }} />
    </>
  )
})

function TeeYards({ card, measured }: { card?: number; measured?: number }) {
  const how = '(along the line of play)'
  if (!card) {
    return measured === undefined ? null : (
      <span title={`Measured ${measured} yds ${how} — no scorecard yardage`}>{measured} yds</span>
    )
  }
  return (
    <span title={`Scorecard ${card} yds · measured ${measured ?? '?'} yds ${how}`}>
      <strong>{card} yds</strong>
      {measured !== undefined && <small> {measured} meas.</small>}
    </span>
  )
}

/** The server names pins by their day, so that a new one may take another's place. */
function SharedDay({ pins, index }: { pins: readonly HoleElement[]; index: number }) {
  const { pinDay } = pins[index]!
  const other = pinDay ? pins.findIndex(pin => pin.pinDay === pinDay) : index
  return other === index ? null : (
    <p className={classNames(styles.warning, styles.sharedDay)}>
      Pin {other + 1} has this day, too. Give one of them another, or take it off.
    </p>
  )
}

type PinChoicesProps = {
  pin: HoleElement
  name: string
  retag: CardBodyProps['actions']['updateLayoutElement']
}

const PinChoices = memo(({ pin, name, retag }: PinChoicesProps) => (
  <div className={styles.choices}>
    <CompactSelect
      aria-label={`${name} day`}
      placeholder="Day"
      title="The tournament day this pin is cut for"
      value={pin.pinDay}
      options={pinDayOptions}
      onChange={pinDay => retag(pin.key, { pinDay })}
    />
    <CompactSelect
      aria-label={`${name} position`}
      placeholder="Position"
      title="Where on the green this pin is: front, middle or back"
      value={pin.pinPosition}
      options={pinPositionOptions}
      onChange={pinPosition => retag(pin.key, { pinPosition })}
    />
  </div>
))

const slopeHint =
  'Slope around the pin, sampled from the built heightmap over the pin area. USGA setup keeps pin areas under 3°; the game levels the area around a pin over it.'

export function PinSlope({ pin, slope }: { pin: HoleElement; slope: HeightmapSlope }) {
  const degrees = slope.slopeAt(pin)
  return degrees === null ? null : <Slope degrees={degrees} title={slopeHint} />
}

type SlopeAtCursorProps = { at: LatLon; slope: HeightmapSlope; hasCanvas: boolean }

function SlopeAtCursor({ at, slope, hasCanvas }: SlopeAtCursorProps) {
  const degrees = slope.slopeAt(at)
  if (degrees !== null) return <Slope degrees={degrees} />
  if (slope.loading) return 'reading the heightmap…'
  if (slope.failed) return <span className={styles.warning}>could not read the heightmap</span>
  if (slope.isTooWide) return 'no slopes on maps over 5 km across'
  return hasCanvas ? 'outside the survey' : 'no terrain built'
}
