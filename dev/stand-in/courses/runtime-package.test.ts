import { strFromU8, unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import { surfacePalette } from '../../../course/catalogs/surfaces/surface-palette'
import { makeCourse, newClub } from '../world/course/course'
import { runtimePackage } from './runtime-package'

test('a course is played as it was drawn: with its pond, and curves where they were set', () => {
  const course = makeCourse(1, newClub('club', 'Links'), 'Links', [4])
  const sand = course.golf.filter(({ kind }) => kind === 'bunker')
  const countPoints = (colour: string) => {
    const drawing = strFromU8(unzipSync(runtimePackage('Links', course, null))['layout.svg']!)
    const [, path] = drawing.split(`fill="${surfacePalette.get(colour)}" d="`)
    return path!.split('"')[0]!.split(/[ML]/).length - 1
  }
  expect(countPoints('lake')).toBeGreaterThan(8)

  const straight = countPoints('sand')
  for (const { rings } of sand) rings[0]!.curve = { curveEnabled: true }
  expect(countPoints('sand')).toBeGreaterThan(6 * straight)
})
