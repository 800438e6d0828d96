/** What joining a real course does, in sentences. */
import type { JoinPreview } from '../../../server/types/directory-ue5'

const shownMissing = 3
const written = (count: number) => count.toLocaleString()
const s = (count: number) => (count === 1 ? '' : 's')
/**
 * The verb follows the count but the noun stays plural: "1 of your trees comes over", "2 of your
 * trees come over".
 */
const comeOver = (count: number, things: string) =>
  `${written(count)} of your ${things} ${count === 1 ? 'comes' : 'come'} over`

/** Where the design goes. */
export function joiningWords({ filed, missing }: JoinPreview): string {
  if (filed === 'changeset') {
    return 'Your shapes and layout go in as your version of the course, in its History, which can be reverted.'
  }
  const more = missing.length > shownMissing ? '; …' : ''
  const toDo = missing.slice(0, shownMissing).join('; ') + more
  return `Your shapes and layout become your draft on the course, to finish and submit${toDo && ` (still to do: ${toDo})`}.`
}

export function summaryWords({ layoutChanges, trees, buildings }: JoinPreview): string {
  const { theirs, replaced } = trees
  // Replaced trees are mentioned only when trees of the player's come over. Without buildings
  // their sentence is false, and the filter drops it.
  return [
    `${written(layoutChanges)} tee, pin and aim point change${s(layoutChanges)}.`,
    theirs > 0
      ? `${comeOver(theirs, 'trees')}${replaced > 0 ? `; ${written(replaced)} of the course's on the same spots go` : ''}.`
      : 'The course keeps its trees.',
    buildings > 0 && `${comeOver(buildings, 'buildings')}; the rest are houses already on the map.`,
  ]
    .filter(Boolean)
    .join(' ')
}
