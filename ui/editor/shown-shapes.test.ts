/*
 * Checks which shapes are listed for the map and when the same objects come back. Identity counts
 * as much as content here: an unchanged list or visibility must be the very same object, which
 * `toBe` tests.
 */
import { expect, test } from 'vitest'
import { toggled } from '../kit/toggled'
import { layer, shape } from './shapes.fixture'
import { initialVisibility, rememberShown, showAgain, showNewSteps } from './shown-shapes'

const green = shape('green', { surface: 'green' })
const house = shape('house', { surface: 'houses' })
/**
 * The layer names the house first and the features the green first, so the results show that order
 * comes from the layer.
 */
const layers = [layer('golf', 'house', 'green')]
const document = { features: [green, house], layers: [] }

const ids = (shapes: { id: string }[]) => shapes.map(({ id }) => id)

test('the list follows edits, groups and single shapes', () => {
  const shown = rememberShown()
  const visibility = initialVisibility({})
  const input = { layers, features: [green, house], visibility, stepGroups: undefined, document }
  const first = shown(input)
  expect(ids(first)).toEqual(['green'])
  // The input is a new object, but its fields are the same, and those are what is compared.
  expect(shown({ ...input })).toBe(first)

  const moved = { ...green, points: [] }
  // Only the points differ, so the new record is swapped into the remembered list; a changed
  // `visible`, as in the next check, forces a full listing.
  expect(shown({ ...input, features: [moved, house] })).toEqual([moved])
  expect(shown({ ...input, features: [{ ...green, visible: false }, house] })).toEqual([])
  const withHouses = { ...visibility, surfaceGroups: new Set(['golf', 'buildings'] as const) }
  expect(ids(shown({ ...input, visibility: withHouses }))).toEqual(['house', 'green'])
  const hidden = { ...withHouses, hidden: toggled(new Set<string>(), 'house', true) }
  expect(ids(shown({ ...input, visibility: hidden }))).toEqual(['green'])
})

test('in steps a shape just drawn is shown before the host knows it', () => {
  const stepGroups = [{ id: 'houses', label: 'Houses', featureIds: ['house'], shown: true }]
  const visibility = initialVisibility({ stepGroups })
  const features = [green, house, shape('new')]
  const withNew = [layer('golf', 'house', 'green', 'new')]
  const input = { layers: withNew, features, visibility, stepGroups, document }
  // `green` is in the document but in no step, so it stays out; `new` is unknown to the document
  // and passes.
  expect(ids(rememberShown()(input))).toEqual(['house', 'new'])
})

test('a step that was hidden stays so when its shapes come again', () => {
  const steps = [{ id: 'a', label: 'A', featureIds: [], shown: true }]
  const hidden = { ...initialVisibility({}), steps: new Set<string>() }
  expect(showNewSteps(hidden, new Set(['a']), steps)).toBe(hidden)
  expect([...showNewSteps(hidden, new Set(), steps).steps]).toEqual(['a'])
  const shown = showAgain(hidden, ['a'], steps)
  expect([...shown.steps], 'until it is drawn in').toEqual(['a'])
  expect(showAgain(shown, ['a'], steps), 'whose shapes need no new list').toBe(shown)
})
