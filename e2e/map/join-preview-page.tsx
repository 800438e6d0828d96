/** What joining a course does, with as many trees as asked for. Opened by its benchmark. */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { createRoot } from 'react-dom/client'
import type { JoinPreview, TreeSpot } from '../../server/types/directory-ue5'
import type { Ring } from '../../server/types/place'
import '../../ui/kit/base.css'
import { JoinPreviewPanel } from '../../ui/ue5/conversion/join-preview-panel'

const root = createRoot(document.body.appendChild(document.createElement('main')))
const centre = { lon: 8.9127, lat: 49.1344 }
const changes = ['added', 'replaced', 'cut', 'merged', 'removed', 'kept'] as const
const kinds = ['fairway', 'green', 'bunker', 'tee', 'rough', 'building']

/** Spread evenly over a square of 2 km. */
const spots = (count: number) => {
  const side = Math.ceil(Math.sqrt(count))
  return Array.from({ length: count }, (_, index): [number, number] => [
    centre.lon + ((index % side) / side - 0.5) * 0.027,
    centre.lat + (Math.floor(index / side) / side - 0.5) * 0.018,
  ])
}

const ringAt = ([lon, lat]: [number, number]): Ring =>
  Array.from({ length: 40 }, (_, step) => {
    const angle = (step / 40) * 2 * Math.PI
    return [lon + 0.0002 * Math.cos(angle), lat + 0.00013 * Math.sin(angle)]
  })

function show(shapeCount: number, treeCount: number) {
  const added = spots(treeCount).map(([lon, lat]): TreeSpot => [lon, lat, 7])
  const preview: JoinPreview = {
    into: { id: 'real', name: 'Tesk Links' },
    map: {
      shapes: spots(shapeCount).map((at, index) => ({
        id: `s${index}`,
        kind: kinds[index % kinds.length]!,
        change: changes[index % changes.length]!,
        rings: [ringAt(at)],
      })),
      holes: { now: [], after: [] },
      trees: { added, removed: [] },
    },
    filed: 'changeset',
    missing: [],
    layoutChanges: 0,
    trees: { theirs: treeCount, replaced: 0 },
    buildings: 0,
  }
  root.render(
    <QueryClientProvider
      client={new QueryClient({ defaultOptions: { queries: { retry: false } } })}
    >
      <JoinPreviewPanel preview={preview} busy={false} world={null} />
    </QueryClientProvider>,
  )
}

declare global {
  interface Window {
    showJoin: typeof show
  }
}

window.showJoin = show
