import { memo } from 'react'
import { countNoun } from '../../../course/basics/word-forms'
import { CompactSelect } from '../../editor/compact-select'
import {
  AddButton,
  type CardBodyProps,
  CardFrame,
  type CardProps,
  Dot,
  ElementRow,
  PinIcon,
} from './card-parts'
import { lonLatYards, nextHittingSpotLabel } from './hitting-spots'
import { PinSlope } from './hole-card'
import styles from './hole-card.module.css'
import { pinColour } from './pin-choices'

/** A hole of a practice facility: spots to hit from, each with the pin it plays to. */
export function PracticeHoleCard(props: CardProps) {
  const { active, expanded, onToggle, hole, selectedKey, placing, slope, actions } = props
  const body = { hole, selectedKey, placing, slope, actions }
  const count = (wanted: string) => body.hole.elements.filter(({ kind }) => kind === wanted).length
  return (
    <CardFrame
      {...{ active, expanded, onToggle }}
      hole={body.hole}
      actions={body.actions}
      name="Practice hole"
      title="Show this practice hole's hitting spots and targets"
      badges={
        <span className={styles.counts}>
          <span title="Hitting spots">{countNoun(count('teeBox'), 'spot')}</span>
          {' · '}
          <span title="Target pins">{countNoun(count('pin'), 'target')}</span>
        </span>
      }
    >
      <PracticeCardBody {...body} />
    </CardFrame>
  )
}

const PracticeCardBody = memo(function PracticeCardBody(props: CardBodyProps) {
  const { hole, selectedKey, placing, slope, actions } = props
  const spots = hole.elements.filter(({ kind }) => kind === 'teeBox')
  const pins = hole.elements.filter(({ kind }) => kind === 'pin')
  const next = nextHittingSpotLabel(spots)
  const targets = [
    { value: '', label: 'None (nearest pin)' },
    ...pins.map(({ key }, index) => ({ value: key, label: `Pin ${index + 1}` })),
  ]
  const add = { hole, placing, actions }
  const rowOf = (key: string) => ({
    selected: key === selectedKey,
    onSelect: () => actions.selectElement(key),
    onRemove: () => actions.deleteLayoutElement(key),
  })
  return (
    <>
      <section>
        <h4>Hitting spots</h4>
        {spots.map(spot => {
          const name = spot.label || 'Practice'
          const target = pins.find(({ key }) => key === spot.target)
          return (
            <ElementRow
              key={spot.key}
              {...rowOf(spot.key)}
              title="Select this hitting spot; drag it on the map to move it"
              removeTitle="Remove this hitting spot"
              below={
                <div className={styles.target}>
                  <span>Target</span>
                  <CompactSelect
                    aria-label={`Target for ${name}`}
                    title="The pin this spot faces when a player picks it. With none, it faces the nearest pin."
                    value={target?.key ?? ''}
                    options={targets}
                    onChange={key => actions.updateLayoutElement(spot.key, { target: key || null })}
                  />
                </div>
              }
            >
              <Dot colour="#9ca3af" />
              <span className={styles.label}>{name}</span>
              {target && (
                <span title="Straight-line distance to its target">
                  {lonLatYards(spot, target)} yds
                </span>
              )}
            </ElementRow>
          )
        })}
        <AddButton
          wide
          type="teeBox"
          label={next}
          title={`Click, then click the map to place ${next}`}
          {...add}
        >
          <span className={styles.label}>+ Add a hitting spot</span>
          <span>{next}</span>
        </AddButton>
      </section>
      <section>
        <h4>
          Target pins
          <AddButton
            type="pin"
            title="Click, then click a target green on the map to put a pin on it"
            {...add}
          />
        </h4>
        {pins.map((pin, index) => (
          <ElementRow
            key={pin.key}
            {...rowOf(pin.key)}
            title="Select this pin; drag it on the map to move it"
            removeTitle="Remove this target pin"
          >
            <PinIcon colour={pinColour()} />
            <span className={styles.label}>Pin {index + 1}</span>
            <PinSlope pin={pin} slope={slope} />
          </ElementRow>
        ))}
        {pins.length === 0 && (
          <p className={styles.hint}>Click + Add to put a pin on each target green</p>
        )}
      </section>
    </>
  )
})
