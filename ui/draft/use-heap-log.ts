import { useEffect } from 'react'
import type { DraftStore } from './draft-store'

type HeapUse = { usedJSHeapSize: number; jsHeapSizeLimit: number }

const everyMs = 60_000
const warnAboveMb = 1536

const inMb = (bytes: number) => Math.round(bytes / 1024 / 1024)

/** Says now and then how much a draft takes, where the browser tells. */
export function useHeapLog(store: DraftStore) {
  useEffect(() => {
    if (!store.isStored) return
    const timer = setInterval(() => {
      const heap = (performance as { memory?: HeapUse }).memory
      const { content, isLoaded } = store.state()
      if (!heap || !isLoaded) return
      const { batches, cursor } = content.map
      const lists = store.lists()
      const changes = lists.reduce((sum, list) => sum + list.length, 0)
      const used = inMb(heap.usedJSHeapSize)
      const log = used > warnAboveMb ? console.warn : console.info
      log(
        `[draft] heap ${used} MB of ${inMb(heap.jsHeapSizeLimit)} MB; course ${store.courseId}, ` +
          `${batches.length} gestures (${cursor} in force), ` +
          `${lists.length} lists and ${changes} changes kept`,
      )
    }, everyMs)
    return () => clearInterval(timer)
  }, [store])
}
