import { useQuery } from '@tanstack/react-query'
import type { CourseCard } from '../../../server/types/courses'
import type { UserCourse } from '../../../server/types/directory'
import type { DirectoryCourse } from '../../../server/types/directory-course'
import { ProvenancePanel } from '../../draft/history/provenance-panel'
import { useAuth } from '../../frame/auth-provider'
import type { CoursePick } from '../directory/course-pick'
import { buildCardQuery } from './build-card-query'
import { BuildRecords } from './build-records'
import { backOf } from './open-place'
import { PlaceHistories } from './place-histories'
import { ScorecardView } from './scorecard-view'

type Props = {
  place: CoursePick
  record: DirectoryCourse | null
  /** The player's build that was picked. */
  build: UserCourse | undefined
  isRecordsShown: boolean
}

const isFilled = (card: CourseCard | null | undefined): card is CourseCard =>
  !!card && (card.teeBoxes.length > 0 || card.holes.length > 0)

/** The scorecard, a build's own before the directory's, and what became of the course since. */
export function CourseCardPart({ place, record, build, isRecordsShown }: Props) {
  const { versionId, directoryId } = place
  const isAdmin = useAuth().authState?.user.role === 'admin'
  const { data, isLoading } = useQuery({
    ...buildCardQuery(versionId ?? ''),
    enabled: !!versionId,
    meta: { quiet: true },
  })
  const own = isFilled(data) ? data : null
  const card = own ?? (isFilled(record) ? record : null)
  return (
    <>
      {card && !isLoading && (
        <ScorecardView card={card} builtBy={own ? build?.ownerName || 'this player' : undefined} />
      )}
      <PlaceHistories place={place} />
      {isRecordsShown && build && <BuildRecords build={build} />}
      {isAdmin && directoryId && <ProvenancePanel directoryId={directoryId} back={backOf(place)} />}
    </>
  )
}
