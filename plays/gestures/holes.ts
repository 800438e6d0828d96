import type { PinFields } from '../../course/draft/changes/layout-ops'
import { nextHittingSpotLabel } from '../../ui/studio/holes/hitting-spots'
import { nextPinDay, pinDayOptions, pinPositionOptions } from '../../ui/studio/holes/pin-choices'
import { moveEntry } from '../../ui/studio/holes/row-drag'
import type { Gesture, Outcome, PickOne } from '../gesture'
import { holesIn, layoutEditorOf, markersIn } from '../holes'
import type { Player } from '../player'

/** After a submit, all of it waits until the course is read. */
const onceRead =
  (act: Gesture): Gesture =>
  (player, pick) =>
    player.studio.isAwaited() ? undefined : act(player, pick)

export const elementsOf = ({ studio }: Player) =>
  holesIn(studio).holes.flatMap(({ holeNumber, elements }) =>
    elements.map(element => ({ ...element, holeNumber })),
  )

/** Mostly where the draft has edited something: faults are where edits meet. */
function pickNear<Place>(
  { studio }: Player,
  pick: PickOne,
  all: readonly Place[],
  keysOf: (place: Place) => readonly string[],
) {
  const edits = studio.draft().slot('layout')
  const keys = new Set(edits.flatMap(edit => ('key' in edit ? edit.key : [])))
  const edited = all.filter(one => keysOf(one).some(key => keys.has(key)))
  return pick(edited.length > 0 ? pick([edited, edited, all]) : all)
}

const pickMarker = (player: Player, pick: PickOne, kind?: Marker['kind']) =>
  pickNear(
    player,
    pick,
    elementsOf(player).filter(one => !kind || one.kind === kind),
    ({ key }) => [key],
  )

const beside = ({ lon, lat }: { lon: number; lat: number }, pick: PickOne) => ({
  lon: lon + 1e-4 * pick([1, 3, -2, 7]),
  lat: lat + 1e-4 * pick([0, -1, 4]),
})

const place = (kind: 'teeBox' | 'pin' | 'aimPoint' | 'dropZone') =>
  onceRead((player, pick) => {
    const { studio } = player
    const { layout } = studio.course()
    const { numbers, order, holes } = holesIn(studio)
    const isPractice = layout.isPracticeFacility === true
    const hole = pickNear(player, pick, holes, ({ elements }) => elements.map(({ key }) => key))!
    const ofKind = hole.elements.filter(one => one.kind === kind)
    const most = { aimPoint: 1, pin: isPractice ? 99 : 4 }[kind as string] ?? 99
    if (ofKind.length >= most) return
    const free = (layout.tees ?? []).filter(name => ofKind.every(({ label }) => label !== name))
    const label = kind !== 'teeBox' ? null : isPractice ? nextHittingSpotLabel(ofKind) : pick(free)
    if (label === undefined) return
    const at = beside(layout.center, pick)
    const day = kind === 'pin' &&
      !isPractice && { pinDay: nextPinDay(ofKind), pinPosition: pick(pinPositionOptions).value }
    layoutEditorOf(studio).add({
      kind,
      label,
      holeNumber: order[numbers.indexOf(hole.holeNumber)]!,
      at,
      ...day,
      keepsKey: kind === 'pin' && isPractice,
    })
    const { toCanvas, nameOf, wasRemoved } = markersIn(studio)
    if (wasRemoved(label)) return []
    return {
      kind: `${kind} on hole ${hole.holeNumber}`,
      points: [toCanvas(at)],
      facts: { name: nameOf(label), ...day },
    }
  })

type Marker = ReturnType<typeof elementsOf>[number]

/** Nothing shows of the boxes of a tee that was taken off the card. */
export function outcomeOf(
  { studio }: Player,
  marker: Marker,
  outcome: Outcome,
): readonly Outcome[] {
  const { keyOf, wasRemoved } = markersIn(studio)
  return wasRemoved(marker.label) ? [] : [{ key: keyOf(marker), ...outcome }]
}

const move = (kind?: Marker['kind']) =>
  onceRead((player, pick) => {
    const one = pickMarker(player, pick, kind)
    if (!one) return
    const to = beside(one, pick)
    layoutEditorOf(player.studio).move(one.key, to)
    return outcomeOf(player, one, { points: [markersIn(player.studio).toCanvas(to)] })
  })

const changePin = (factsOf: (pick: PickOne, pins: readonly Marker[]) => PinFields) =>
  onceRead((player, pick) => {
    const pin = pickMarker(player, pick, 'pin')
    if (!pin || player.studio.course().layout.isPracticeFacility) return
    const pins = elementsOf(player).filter(
      ({ kind, holeNumber }) => kind === 'pin' && holeNumber === pin.holeNumber,
    )
    const facts = factsOf(pick, pins)
    layoutEditorOf(player.studio).retag(pin.key, facts)
    return outcomeOf(player, pin, { facts })
  })

/** Each pin has a day of its own, which another may have had. */
export const pinGestures: Record<string, Gesture> = {
  'place a pin': place('pin'),
  'move a pin': move('pin'),
  'change a pin': changePin(pick => ({ pinPosition: pick(pinPositionOptions)!.value })),
  // Of two with one day, the page warns that only one may be kept.
  'give a pin another day': changePin((_, pins) =>
    pins.length < pinDayOptions.length ? { pinDay: nextPinDay(pins) } : {},
  ),
}

export const holeGestures: Record<string, Gesture> = {
  ...pinGestures,
  'place a tee': place('teeBox'),
  'place an aim point': place('aimPoint'),
  'place a drop zone': place('dropZone'),
  'move a marker': move(),
  'remove a marker': onceRead((player, pick) => {
    const all = elementsOf(player)
    const one = pickMarker(player, pick)
    if (!one) return
    const playedFrom = all.filter(({ kind, target }) => kind === 'teeBox' && target === one.key)
    layoutEditorOf(player.studio).remove(
      one.key,
      playedFrom.map(({ key }) => key),
    )
    return [
      ...outcomeOf(player, one, { isGone: true }),
      ...playedFrom.flatMap(box => outcomeOf(player, box, { facts: { to: null } })),
    ]
  }),
  'play to a pin': onceRead((player, pick) => {
    const all = elementsOf(player)
    const spot = pick(all.filter(({ kind }) => kind === 'teeBox'))
    const pin = pick([null, ...all.filter(({ kind }) => kind === 'pin')])
    if (!spot || !player.studio.course().layout.isPracticeFacility) return
    const target = pin?.key ?? null
    if ((spot.target ?? null) === target) return
    layoutEditorOf(player.studio).retag(spot.key, { target })
    const to = pin && markersIn(player.studio).toCanvas(pin).map(Math.round)
    return outcomeOf(player, spot, { facts: { to } })
  }),
  'order the holes': onceRead(({ studio }, pick) => {
    const { order } = holesIn(studio)
    const [from, to] = [pick([...order.keys()])!, pick([...order.keys()])!]
    if (from !== to) studio.draft().setHoleOrder(moveEntry(order, from, to))
  }),
}
