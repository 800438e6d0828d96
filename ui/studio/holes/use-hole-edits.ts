import { useEffect, useMemo, useRef } from 'react'
import type { PinFields } from '../../../course/draft/changes/layout-ops'
import type { Ring } from '../../../course/geometry/point'
import type { LatLon } from '../../../server/types/place'
import { useDraftSource } from '../../draft/use-draft'
import type { DraggedElement } from './marker-drag'
import { newPinFields } from './new-pin'
import type { Placing } from './placing'
import { moveEntry } from './row-drag'
import type { DraftedHoles, ReadLayout } from './use-drafted-holes'

/** Every edit of the holes, by the numbers that they are shown with. */
export function useHoleEdits(
  { layout, projection, greens }: ReadLayout & { greens: readonly Ring[] },
  drafted: DraftedHoles,
) {
  const { editor } = drafted
  const source = useDraftSource()
  const isPractice = layout.isPracticeFacility === true
  const latest = useRef(drafted)
  useEffect(() => {
    latest.current = drafted
  })

  return useMemo(() => {
    const groundOf = (shown: number) => {
      const { numbers, order } = latest.current
      return order[numbers.indexOf(shown)] ?? shown
    }
    const allElements = () => latest.current.holes.flatMap(({ elements }) => elements)
    return {
      place({ holeNumber, type: kind, label }: Placing, { lon, lat }: LatLon) {
        const hole = latest.current.holes.find(one => one.holeNumber === holeNumber)
        const at = { lon, lat }
        const pin = kind === 'pin' && !isPractice && newPinFields(at, hole, projection, greens)
        const keepsKey = kind === 'pin' && isPractice
        editor.add({ kind, holeNumber: groundOf(holeNumber), label, at, ...pin, keepsKey })
      },

      move: ({ key, at }: DraggedElement) => editor.move(key, at),

      retag(key: string, fields: PinFields) {
        const element = allElements().find(one => one.key === key)
        const isNew = Object.entries(fields).some(
          ([field, value]) => (element?.[field as keyof PinFields] ?? null) !== value,
        )
        if (isNew) editor.retag(key, fields)
      },

      remove(key: string) {
        const playedFrom = allElements()
          .filter(({ kind, target }) => kind === 'teeBox' && target === key)
          .map(tee => tee.key)
        editor.remove(key, playedFrom)
      },

      /** Tells which number each hole has then. */
      renumber(from: number, to: number) {
        const { order, numbers } = latest.current
        const next = moveEntry(order, from, to)
        source.read().setHoleOrder(next)
        return (shown: number) => numbers[next.indexOf(groundOf(shown))] ?? shown
      },
    }
  }, [source, editor, projection, greens, isPractice])
}
