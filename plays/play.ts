/** Plays gestures one after the other, and looks at the course after each submit. */
import { terrainPackOf } from '../dev/stand-in/world/course/ground-files'
import { type Gesture, pickBy } from './gesture'
import { cardGestures } from './gestures/card'
import { draftGestures } from './gestures/draft'
import { groundGestures } from './gestures/ground'
import { shapeGestures } from './gestures/shapes'
import { inOwnTime } from './own-time'
import { footprints, neighbour, playedCourse } from './played-course'
import { playerAt } from './player'
import { startServer } from './server'

export const gestures: Readonly<Record<string, Gesture>> = {
  ...shapeGestures,
  ...groundGestures,
  ...cardGestures,
  ...draftGestures,
}

/** What `text` lists: each gesture with the number by which it picks. */
export async function play(
  text: string,
  tell?: (step: string, draft: readonly string[]) => void,
): Promise<void> {
  const steps = text.split(', ').map(step => {
    const [, name = '', number] = /^(.+?) (\d+)$/.exec(step) ?? []
    if (!Object.hasOwn(gestures, name)) throw new Error(`No gesture is called "${step}"`)
    return { step, act: gestures[name]!, number: Number(number) }
  })
  // Making its terrain takes time of everybody's.
  for (const center of [playedCourse.frame.center, ...footprints]) {
    await terrainPackOf({ ...playedCourse.frame, center })
  }
  await inOwnTime(async () => {
    const server = startServer([playedCourse, neighbour])
    const player = await playerAt(server, server.as('player'))
    for (const { step, act, number } of steps) {
      player.studio.store.nextPress()
      await act(player, pickBy(number))
      tell?.(step, player.words())
    }
    while (!player.studio.isUpToDate()) await player.readOn()
    await player.submit(true)
    await player.revertAll()
    player.close()
  })
}
