// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { SourceUnit } from '../../../course/sources/document/prepared-sources'
import { openScreen } from '../../kit/test-screen'
import type { CourseMapEditor } from '../map/course-map-editor'
import { LineWidthPanel } from './line-width-panel'
import type { WaterLine } from './water-body'

/** A stream of three nodes, whose panel is not drawn again after an edit. */
function stream() {
  const points: [number, number][] = [0, 10, 20].map(x => [x, 0])
  const drawn = { id: 'u1', slot: 'osmCtx.waterwayLines', value: {} }
  let unit = drawn as SourceUnit
  const course = {
    latest: () => ({ sources: { units: [unit] } }),
    apply([{ value }]: [{ value: SourceUnit['value'] }]) {
      unit = { ...unit, value }
    },
  } as unknown as CourseMapEditor
  const lineOf = (unit: object) => ({ feature: { points }, unit, points }) as unknown as WaterLine
  return {
    panel: (node: number | null, shown: object = drawn) => (
      <LineWidthPanel course={course} line={lineOf(shown)} node={node} />
    ),
    /** As the map has it once it is drawn again. */
    unit: () => unit,
    value: () => unit.value,
  }
}

test('a width being typed is kept when another node is selected, and beside widths set since', async () => {
  const { panel, value } = stream()
  const screen = await openScreen(panel(0))
  const type = (width: string) =>
    screen.type([...document.querySelectorAll('input')].at(-1)!, width)
  await type('4')
  await screen.show(panel(1))
  expect(value()).toEqual({ widthsM: [4, null, null] })
  await type('5')
  await screen.show(panel(null))
  expect(value()).toEqual({ widthsM: [4, 5, null] })
})

test('a width that is corrected before the map is drawn with the first one stays as it is typed', async () => {
  const { panel, unit, value } = stream()
  const screen = await openScreen(panel(0))
  const field = [...document.querySelectorAll('input')].at(-1)!
  await screen.focus(field)
  await screen.type(field, '4')
  await screen.press('Enter')
  await screen.focus(field)
  await screen.type(field, '45')
  await screen.show(panel(0, unit()))
  expect(field.value).toBe('45')
  await screen.press('Enter')
  expect(value()).toEqual({ widthsM: [45, null, null] })
})
