/*
 * Shows what a joining does, as a map with controls above it and a list of changes at its side.
 * The view, the focused change and the picked group are state of this panel: the buttons set them
 * and JoinMap draws by them. Groups, counts and colours are derived from the preview, so a new
 * preview replaces those while the three choices stay. Focus and pick are independent of each
 * other and can both be on.
 */
import { useMemo, useState } from 'react'
import type { JoinPreview, WorldMap } from '../../../server/types/directory-ue5'
import { MapLoading } from '../../kit/busy-note'
import styles from './conversion-maps.module.css'
import {
  type ChangeGroup,
  changeGroups,
  groupKey,
  type JoinView,
  shapeKindColour,
} from './join-drawing'
import { JoinMap } from './join-map'
import { countChanges } from './join-rules'
import { countShapes, type JoinChange, joinChanges } from './join-tables'
import { joiningWords, summaryWords } from './join-words'
import { usePresetTags } from './use-preset-tags'

/**
 * Sets the order of the buttons above the map. Each change has its button, even with a count of 0.
 */
const changes = Object.keys(joinChanges) as JoinChange[]
/**
 * Has to agree with the edges in join-drawing, where cut shapes and gone ones, meaning removed or
 * replaced, get a dashed line.
 */
const dashedChanges = new Set<JoinChange>(['cut', 'removed', 'replaced'])

type JoinPreviewPanelProps = {
  preview: JoinPreview
  /** Another preview is being worked out. */
  busy: boolean
  /** The real world around the course. */
  world: WorldMap | null
}

/** A real course before and after a design joins it, with everything that changes. */
export function JoinPreviewPanel({ preview, busy, world }: JoinPreviewPanelProps) {
  // Either may be missing: without a course the button says "The course now", and without a map a
  // short text takes the place of the drawing.
  const { into, map } = preview
  const [view, setView] = useState<JoinView>('after')
  const [focus, setFocus] = useState<JoinChange | null>(null)
  // Keeps the key and not the group, because a new preview brings new group objects. "replaced
  // bunker" then finds its successor in the new list.
  const [pickedKey, setPicked] = useState<string | null>(null)
  // The memo keeps the group objects the same between renders, so the picked one can be told by
  // identity and JoinMap isn't given a new pick each time.
  const groups = useMemo(() => (map ? changeGroups(map) : []), [map])
  const presetTags = usePresetTags(map)
  const counts = useMemo(() => map && countChanges(map), [map])
  // Null when the current preview has no group under the key, so the map goes back to the whole
  // course and no button looks pressed.
  const picked = groups.find(group => groupKey(group) === pickedKey) ?? null
  return (
    <div className={styles.panel}>
      <div className={styles.main}>
        <div className={styles.controls}>
          <div className={styles.views}>
            <ViewButton
              title="The real course as it is now, each shape joining changes marked"
              isOn={view === 'now'}
              onClick={() => setView('now')}
            >
              {`${into?.name ?? 'The course'} now`}
            </ViewButton>
            <ViewButton
              title="The real course after joining: your shapes on it, the ones they replace or take off ghosted"
              isOn={view === 'after'}
              onClick={() => setView('after')}
            >
              After joining
            </ViewButton>
          </div>
          <div className={styles.changes}>
            {changes.map(change => {
              const { label, help, colour } = joinChanges[change]
              // Pressing the button of the focused change clears the focus; pressing another one
              // moves it there, so at most one change is focused.
              const isOn = focus === change
              return (
                <button
                  key={change}
                  type="button"
                  className={styles.chip}
                  aria-pressed={isOn}
                  title={
                    isOn ? 'Stop outlining them on the map' : `${help}: outline them on the map`
                  }
                  onClick={() => setFocus(isOn ? null : change)}
                >
                  <Swatch edge={colour} dashed={dashedChanges.has(change)} />
                  {label}{' '}
                  <span className={styles.count}>{(counts?.[change] ?? 0).toLocaleString()}</span>
                </button>
              )
            })}
          </div>
        </div>
        <section className={styles.map} aria-label="What joining does, on the map">
          {map ? (
            <JoinMap
              courseId={into?.id ?? ''}
              {...{ map, view, focus, picked, world, presetTags }}
            />
          ) : (
            <p className={styles.empty}>
              Nothing to draw: neither course has golf or a layout here.
            </p>
          )}
          {busy && <MapLoading what="Working it out…" />}
        </section>
      </div>
      <div className={styles.side}>
        <h4>What joining does</h4>
        <p>{joiningWords(preview)}</p>
        <p>{summaryWords(preview)}</p>
        {groups.length === 0 ? (
          <p>Joining changes none of the course's shapes.</p>
        ) : (
          <ul className={styles.groups}>
            {groups.map(group => (
              <li key={groupKey(group)}>
                <GroupButton
                  group={group}
                  colour={shapeKindColour(group.kind, presetTags)}
                  isOn={group === picked}
                  onClick={() => setPicked(group === picked ? null : groupKey(group))}
                />
              </li>
            ))}
          </ul>
        )}
      </div>
    </div>
  )
}

function ViewButton(props: {
  title: string
  isOn: boolean
  onClick: () => void
  children: string
}) {
  // isOn is taken out because it is no attribute of a button; the rest, including the text passed
  // as children, goes on to the element as it is.
  const { isOn, ...rest } = props
  return <button type="button" className={styles.view} aria-pressed={isOn} {...rest} />
}

function GroupButton(props: {
  group: ChangeGroup
  /** Of its shapes. */
  colour: string
  /**
   * The panel compares the group with the picked one by identity, which holds because the picked
   * one is found in the same array.
   */
  isOn: boolean
  onClick: () => void
}) {
  const { group, isOn, onClick } = props
  const { change, kind, ids } = group
  // This colour belongs to the change and becomes the edge of the swatch. The colour of the kind
  // of shape stays in props.colour and fills it, as on the map.
  const { label, help, colour } = joinChanges[change]
  return (
    <button
      type="button"
      className={styles.group}
      aria-pressed={isOn}
      title={isOn ? 'Show the whole course again' : `Show these on the map: ${help.toLowerCase()}`}
      onClick={onClick}
    >
      <Swatch edge={colour} fill={props.colour} />
      {`${label} · ${countShapes(kind, ids.length)}`}
    </button>
  )
}

/**
 * Hidden from screen readers because the text beside it says the same. Without a fill, as in the
 * buttons above the map, only the border shows.
 */
const Swatch = (props: { edge: string; fill?: string; dashed?: boolean }) => (
  <span
    aria-hidden="true"
    className={styles.swatch}
    style={{
      borderColor: props.edge,
      borderStyle: props.dashed ? 'dashed' : 'solid',
      background: props.fill,
    }}
  />
)
