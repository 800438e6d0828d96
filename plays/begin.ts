/** The courses as plays find them. What only players can place is there from the start, too. */
import { once } from '../course/once'
import { customAssetTags } from '../course/sources/map/placed-objects'
import { terrainPackOf } from '../dev/stand-in/world/course/ground-files'
import { newId } from '../ui/studio/look/ground-setting-edits'
import { withFakeClock } from './fake-clock'
import { pickBy } from './gesture'
import { groundGestures } from './gestures/ground'
import { plantGestures } from './gestures/plants'
import { drawn, drawShape } from './gestures/shapes'
import { footprintsBeside, playedCourse, range, world } from './played-course'
import { playerAt } from './player'
import { startServer } from './server'

const byPlayers = /object|pine_straw|desert|deep_rough|semi_rough|fringe|wall|parking/

export const coursesAtFirst = once(async () => {
  // Making its terrain takes time of everybody's.
  for (const { frame } of [playedCourse, range]) {
    const places = [frame.center, ...footprintsBeside(frame)]
    for (const center of places) await terrainPackOf({ ...frame, center })
  }
  return withFakeClock(async () => {
    const server = startServer(world)
    const player = await playerAt(server, playedCourse.id)
    const placed = { key: newId(), yawDeg: 10, scale: 1, assetId: newId(), contentHash: 'h' }
    const value = { type: 'customAsset', point: [320, 640], tags: customAssetTags(placed) }
    player.studio
      .mapEdits()
      .apply([{ op: 'add', unitId: newId(), slot: 'osmCtx.landmarks', value, pointLists: [] }])
    for (const [index, kind] of drawn.filter(({ surface }) => byPlayers.test(surface)).entries()) {
      const at = [320 + 45 * (index % 6), 660 + 45 * Math.floor(index / 6)] as [number, number]
      drawShape(player, kind, { at, size: 20, edgeStyle: 'straight' })
    }
    for (let number = 0; number < 400; number += 13) plantGestures.plant!(player, pickBy(number))
    for (const number of [17, 1000]) plantGestures['fill an area']!(player, pickBy(number))
    // What has a name or a style of its own can lose it.
    plantGestures['name an area']!(player, pickBy(0))
    groundGestures['set a bunker']!(player, pickBy(0))
    await player.submit(true)
    player.close()
    return server.state.courses
  }, 2)
})
