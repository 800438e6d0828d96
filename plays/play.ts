/** Plays gestures one after the other, and looks at the course after each submit. */
import { coursesAtFirst } from './begin'
import { type Gesture, pickBy } from './gesture'
import { cardGestures } from './gestures/card'
import { draftGestures } from './gestures/draft'
import { groundGestures } from './gestures/ground'
import { holeGestures } from './gestures/holes'
import { lookGestures } from './gestures/look'
import { plantGestures } from './gestures/plants'
import { shapeGestures } from './gestures/shapes'
import { inOwnTime } from './own-time'
import { playerAt } from './player'
import { startServer } from './server'

export const gestures: Readonly<Record<string, Gesture>> = {
  ...shapeGestures,
  ...groundGestures,
  ...cardGestures,
  ...holeGestures,
  ...plantGestures,
  ...lookGestures,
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
  const courses = await coursesAtFirst()
  await inOwnTime(async () => {
    const server = startServer(courses)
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
