import { useRef } from 'react'
import type {
  ChallengeCourseCard,
  ChallengeStation,
  ChallengeType,
} from '../../../server/types/challenges'
import { Button } from '../../kit/button'
import { Field } from '../../kit/field'
import { onRemoveClick } from '../../kit/second-click'
import { humanizeValue, PinDay } from '../../play/game-settings/game-settings'
import admin from '../shared/admin.module.css'
import { ChoiceField } from '../shared/choice'
import { NumberField, NumberInput } from '../shared/number-field'
import styles from './challenges.module.css'
import { movedStation, newStationDefaults, toHole, toRangeTarget, withHole } from './stations'

const pinOptions = Object.values(PinDay).map(value => ({
  value,
  label: `${humanizeValue(value)} pin`,
}))

const whereOptions = [
  { value: 'range', label: 'Range target' },
  { value: 'hole', label: 'A hole' },
]

function buildNote({ kind, currentBuildId }: ChallengeCourseCard): string {
  if (kind === 'builtin') return ''
  return currentBuildId
    ? ` · current build ${currentBuildId.slice(0, 8)}`
    : ' · no runtime build yet: tees from the scorecard'
}

type Props = {
  card: ChallengeCourseCard
  type: ChallengeType
  stations: readonly ChallengeStation[]
  onChange: (stations: ChallengeStation[]) => void
}

export function StationsEditor({ card, type, stations, onChange }: Props) {
  const keys = useRowKeys(stations.length)
  const move = (from: number, to: number) => {
    keys.move(from, to)
    onChange(movedStation(stations, from, to))
  }

  return (
    <fieldset className={admin.group}>
      <legend>
        Stations · {card.title}
        {buildNote(card)}
      </legend>
      {stations.length > 0 && (
        <ol className={styles.stations}>
          {stations.map((station, index) => (
            <li key={keys.of(index)} className={styles.station}>
              <span className={styles.number}>{index + 1}.</span>
              <StationFields
                card={card}
                type={type}
                station={station}
                onChange={changed => onChange(stations.with(index, changed))}
              />
              <div className={styles.order}>
                <Button
                  size="sm"
                  aria-label={`Move station ${index + 1} up`}
                  disabled={index === 0}
                  onClick={() => move(index, index - 1)}
                >
                  ↑
                </Button>
                <Button
                  size="sm"
                  aria-label={`Move station ${index + 1} down`}
                  disabled={index === stations.length - 1}
                  onClick={() => move(index, index + 1)}
                >
                  ↓
                </Button>
                <Button
                  size="sm"
                  variant="danger"
                  onClick={onRemoveClick(() => {
                    keys.remove(index)
                    onChange(stations.filter((_, at) => at !== index))
                  })}
                >
                  Remove
                </Button>
              </div>
            </li>
          ))}
        </ol>
      )}
      {card.kind === 'directory' && card.holes.length === 0 && (
        <p className={admin.failure}>This course has no holes on its card yet.</p>
      )}
      <div>
        <Button onClick={() => onChange([...stations, newStationDefaults(card, type)])}>
          Add station
        </Button>
      </div>
    </fieldset>
  )
}

/** Stations have no ids, but the fields of a row have to move with it. */
function useRowKeys(count: number) {
  const keys = useRef<number[]>([])
  const next = useRef(0)
  while (keys.current.length < count) keys.current.push(next.current++)
  keys.current.length = count
  return {
    of: (index: number) => keys.current[index]!,
    move: (from: number, to: number) => {
      keys.current = movedStation(keys.current, from, to)
    },
    remove: (index: number) => {
      keys.current.splice(index, 1)
    },
  }
}

type StationProps = Pick<Props, 'card' | 'type'> & {
  station: ChallengeStation
  onChange: (station: ChallengeStation) => void
}

function StationFields({ card, type, station, onChange }: StationProps) {
  const set = (change: Partial<ChallengeStation>) => onChange({ ...station, ...change })
  const hasHoles = card.holes.length > 0
  const isHole = station.holeNumber !== null || (card.kind === 'directory' && hasHoles)
  // A station keeps its tee when the challenge moves from a course to a range.
  const isElsewhere = card.kind === 'builtin' && !hasHoles && station.teeId !== null
  return (
    <div className={styles.stationFields}>
      {card.kind === 'builtin' && (
        <ChoiceField
          label="Where"
          required
          value={isElsewhere ? null : isHole ? 'hole' : 'range'}
          options={whereOptions}
          onChange={where =>
            onChange(where === 'hole' ? toHole(station, card) : toRangeTarget(station))
          }
        />
      )}
      {isHole && !isElsewhere && (
        <HoleFields card={card} type={type} station={station} onChange={onChange} />
      )}
      {!isHole && type !== 'longDrive' && (
        <>
          <NumberField
            label="Distance (yd)"
            value={station.distanceYards}
            onChange={distanceYards => set({ distanceYards })}
          />
          <Field label="Green W × D (yd)">
            <span className={styles.pair}>
              <NumberInput
                aria-label="Green width (yd)"
                value={station.greenWidthYards}
                onChange={greenWidthYards => set({ greenWidthYards })}
              />
              ×
              <NumberInput
                id={undefined}
                aria-label="Green depth (yd)"
                value={station.greenDepthYards}
                onChange={greenDepthYards => set({ greenDepthYards })}
              />
            </span>
          </Field>
        </>
      )}
      {type === 'distanceLadder' && (
        <NumberField
          label="Target (yd)"
          required={isHole}
          value={station.targetYards}
          onChange={targetYards => set({ targetYards })}
        />
      )}
      <NumberField
        label="Shots"
        min={1}
        max={50}
        empty={1}
        least={1}
        value={station.attempts}
        onChange={attempts => set({ attempts })}
      />
    </div>
  )
}

function HoleFields({ card, type, station, onChange }: StationProps) {
  const hole = card.holes.find(({ number }) => number === station.holeNumber)
  return (
    <>
      <ChoiceField
        label="Hole"
        // A station keeps its hole when the challenge moves to a course that lacks it.
        required={card.holes.length > 0}
        value={String(station.holeNumber)}
        options={card.holes.map(({ number, par }) => ({
          value: String(number),
          label: `Hole ${number} (par ${par})`,
        }))}
        onChange={number => onChange(withHole(station, card, Number(number)))}
      />
      <ChoiceField
        label="Tee"
        required={hole !== undefined && hole.tees.length > 0}
        value={station.teeId}
        options={(hole?.tees ?? []).map(({ teeId, yardage }) => ({
          value: teeId,
          label: `${teeId} · ${yardage} yd`,
        }))}
        onChange={teeId => onChange({ ...station, teeId })}
      />
      {type === 'closestToPin' && (
        <ChoiceField
          label="Pin"
          value={station.pinDay}
          options={pinOptions}
          onChange={pinDay => onChange({ ...station, pinDay })}
        />
      )}
    </>
  )
}
