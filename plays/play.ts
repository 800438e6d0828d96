/** Plays gestures one after the other, and looks at the course after each submit. */
import { coursesAtFirst } from './begin'
import { expectSame } from './expect-same'
import { type Gesture, pickBy } from './gesture'
import { cardGestures } from './gestures/card'
import { draftGestures } from './gestures/draft'
import { gameGestures } from './gestures/game'
import { groundGestures } from './gestures/ground'
import { holeGestures } from './gestures/holes'
import { lookGestures } from './gestures/look'
import { plantGestures } from './gestures/plants'
import { shapeGestures } from './gestures/shapes'
import { inOwnTime } from './own-time'
import { playedCourse, range } from './played-course'
import { playerAt } from './player'
import { startServer } from './server'

export const gestures: Readonly<Record<string, Gesture>> = {
  ...shapeGestures,
  ...groundGestures,
  ...cardGestures,
  ...holeGestures,
  ...plantGestures,
  ...lookGestures,
  ...gameGestures,
  ...draftGestures,
}

/**
 * What `text` lists: each gesture with the number by which it picks. Where it says of some that player B does them,
 * as in "draw 3, B draw 4", two players edit the course in turn. "at the range: draw 3" is about a practice facility.
 */
export async function play(
  text: string,
  tell?: (step: string, draft: readonly string[]) => void,
): Promise<void> {
  const [, place, list = ''] = /^(at the range: )?(.*)$/.exec(text)!
  const courseId = place ? range.id : playedCourse.id
  const steps = list.split(', ').map(step => {
    const [, who, name = '', number] = /^(B )?(.+?) (\d+)$/.exec(step) ?? []
    if (!Object.hasOwn(gestures, name)) throw new Error(`No gesture is called "${step}"`)
    return { step, name, who: who ? 1 : 0, act: gestures[name]!, number: Number(number) }
  })
  const courses = await coursesAtFirst()
  await inOwnTime(async () => {
    const server = startServer(courses)
    const players = [await playerAt(server, courseId)]
    const isForTwo = steps.some(({ who }) => who === 1)
    if (isForTwo) players.push(await playerAt(server, courseId, 'player2'))
    for (const { step, name, who, act, number } of steps) {
      const player = players[who]!
      player.studio.store.nextPress()
      const go = () => act(player, pickBy(number))
      await (Object.hasOwn(draftGestures, name) ? go() : player.edit(go))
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
}
