/** Plays gestures one after the other, and looks at the course after each submit. */
import { groupBy } from '../ui/player/shared/group-by'
import { coursesAtFirst } from './begin'
import { expectOutcome } from './expect-outcome'
import { expectSame } from './expect-same'
import { withFakeClock } from './fake-clock'
import { type Gesture, type PickOne, pickBy } from './gesture'
import { alignmentGestures } from './gestures/alignment'
import { cardGestures } from './gestures/card'
import { draftGestures } from './gestures/draft'
import { gameGestures } from './gestures/game'
import { gameThingGestures } from './gestures/game-things'
import { groundGestures } from './gestures/ground'
import { historyGestures } from './gestures/history'
import { holeGestures, pinGestures } from './gestures/holes'
import { houseGestures } from './gestures/houses'
import { listingGestures } from './gestures/listings'
import { lookGestures } from './gestures/look'
import { outlineGestures } from './gestures/outlines'
import { plantGestures } from './gestures/plants'
import { shapeGestures } from './gestures/shapes'
import { largeCourse, playedCourse, range } from './played-course'
import { type Player, playerAt } from './player'
import { startServer } from './server'

/** Edits of one kind meet more often. */
export const families: readonly Readonly<Record<string, Gesture>>[] = [
  shapeGestures,
  outlineGestures,
  houseGestures,
  { ...groundGestures, copy: shapeGestures.copy!, split: shapeGestures.split! },
  alignmentGestures,
  cardGestures,
  listingGestures,
  holeGestures,
  pinGestures,
  plantGestures,
  lookGestures,
  gameGestures,
  gameThingGestures,
  historyGestures,
]
export const gestures: Readonly<Record<string, Gesture>> = Object.assign(
  {},
  ...families,
  draftGestures,
)

/** The gesture does what it says and nothing else, and so does undo. */
async function doAndLook(player: Player, name: string, pick: PickOne) {
  const before = player.shown()
  const outcome = await player.edit(() => gestures[name]!(player, pick))
  expectOutcome(name, outcome ? [outcome].flat() : undefined, before, player.shown())
}

const ofEach = ['delete', 'move a shape', 'move a node', 'copy', 'change its type']

/** Does each of these to so many shapes of each kind, one at a time. */
export async function playRound(courseId: string, most: number): Promise<string[]> {
  const faults: string[] = []
  const courses = await coursesAtFirst()
  await withFakeClock(async () => {
    const player = await playerAt(startServer([...courses, largeCourse]), courseId)
    const { store } = player.studio
    const { content, notes } = store.state()
    const { features, sources } = player.editor.shapes().shapes
    const kinds = groupBy(features, ({ id, surface, renderType }) => {
      const { role, piece, editable } = sources.get(id) ?? {}
      return editable && [surface, renderType, role, piece].join()
    })
    kinds.delete(undefined)
    for (const shape of [...kinds.values()].flatMap(shapes => shapes.slice(0, most))) {
      const isMeant = (one: unknown) =>
        one === shape || one === shape.surface || (Array.isArray(one) && one.includes(shape))
      const pick = ((from: readonly unknown[]) => from.find(isMeant) ?? from[0]) as PickOne
      for (const name of ofEach) {
        store.patch({ content, notes })
        player.editor.renew()
        store.nextPress()
        await doAndLook(player, name, pick).catch(({ message }: Error) =>
          faults.push(`${name}, ${shape.surface} "${shape.name}": ${message}`),
        )
      }
    }
    player.close()
  })
  return faults
}

/**
 * What `text` lists: each gesture with the number by which it picks. Where it says of some that player B does them,
 * as in "draw 3, B draw 4", two players edit the course in turn. "at the range: draw 3" is about a practice facility.
 * Answers whether somebody edited on after a submit.
 */
export async function play(
  text: string,
  tell?: (step: string, draft: readonly string[]) => void,
): Promise<boolean> {
  const [, place, list = ''] = /^(at the range: )?(.*)$/.exec(text)!
  const courseId = place ? range.id : playedCourse.id
  const steps = list.split(', ').map(step => {
    const [, who, name = '', number] = /^(B )?(.+?) (\d+)$/.exec(step) ?? []
    if (!Object.hasOwn(gestures, name)) throw new Error(`No gesture is called "${step}"`)
    return { step, name, who: who ? 1 : 0, act: gestures[name]!, number: Number(number) }
  })
  const courses = await coursesAtFirst()
  let isEditedOn = false
  await withFakeClock(async () => {
    const server = startServer(courses)
    const players = [await playerAt(server, courseId)]
    const isForTwo = steps.some(({ who }) => who === 1)
    if (isForTwo) players.push(await playerAt(server, courseId, 'player2'))
    for (const { step, name, who, act, number } of steps) {
      const player = players[who]!
      player.studio.store.nextPress()
      const pick = pickBy(number)
      await (Object.hasOwn(draftGestures, name) ? act(player, pick) : doAndLook(player, name, pick))
      isEditedOn ||=
        players.some(({ hasSubmitted }) => hasSubmitted()) && player.listed().length > 0
      tell?.(
        step,
        player.listed().map(({ text }) => text),
      )
    }
    for (const player of players) {
      await player.readAll()
      await player.submit(true)
    }
    if (isForTwo) {
      for (const player of players) await player.readAll()
      expectSame('on both pages', players[0]!.shown(), players[1]!.shown())
    } else await players[0]!.revertAll()
    for (const player of players) player.close()
  })
  return isEditedOn
}
