import type { ReactNode } from 'react'
import type {
  ClubCourseListing,
  DirectoryHit,
  ListedVersion,
} from '../../../server/types/directory'
import {
  courseDisplayName,
  directoryClubSummary,
  hasNines,
  holesAndParText,
  joinParts,
  ownBuildVersion,
  placeLine,
} from '../../courses/listing-texts'
import { CourseBadges } from '../../frame/course-badges'
import { type CoursePick, clubCourseHit, facilityHit, pickOf } from './course-pick'
import { DirectoryRow, FavouriteStar } from './directory-row'

export type StudioRowActions = {
  courseAction: (hit: DirectoryHit) => ReactNode
  buildAction: (version: ListedVersion, hit: DirectoryHit) => ReactNode
}

export type RowBehaviour = {
  onPick?: (pick: CoursePick) => void
  selectedId?: string | null
  studio?: StudioRowActions
  onFavourite: (hit: DirectoryHit) => void
}

/** A listing with its courses, nines, players' versions and practice grounds below it. */
export function ListingRows({ hit, ...behaviour }: RowBehaviour & { hit: DirectoryHit }) {
  const { onPick, selectedId, studio, onFavourite } = behaviour
  const own = ownBuildVersion(hit)
  const isClub = hasNines(hit)
  const [onlyCourse] = hit.nines?.length ? [] : (hit.courses ?? [])
  const pick = () =>
    own ? pickOf(hit, { version: own }) : pickOf(onlyCourse ? clubCourseHit(hit, onlyCourse) : hit)
  return (
    <>
      <DirectoryRow
        before={<FavouriteStar hit={hit} onToggle={() => onFavourite(hit)} />}
        heading={courseDisplayName(hit)}
        badges={<CourseBadges hit={hit} club={isClub} />}
        summary={directoryClubSummary(hit, own)}
        selected={selectedId === hit.id}
        onPick={onPick && (() => onPick(pick()))}
        action={
          studio && !isClub && (own ? studio.buildAction(own, hit) : studio.courseAction(hit))
        }
      />
      {hit.courses?.map(course => (
        <ClubCourseRow
          key={course.id}
          {...{ hit, course, studio }}
          title={`Play ${course.name}`}
          onPick={onPick && (() => onPick(pickOf(clubCourseHit(hit, course))))}
        />
      ))}
      {hit.nines?.map(nine => (
        <ClubCourseRow
          key={nine.id}
          {...{ hit, studio }}
          course={nine}
          title={`Play ${nine.name}, or pick it as half of an 18`}
          onPick={onPick && (() => onPick(pickOf(hit, { nine })))}
        />
      ))}
      {hit.versions
        ?.filter(version => version !== own)
        .map(version => (
          <VersionRow key={version.id} {...{ hit, version, onPick, studio }} />
        ))}
      {hit.facilities?.map(facility => {
        const asHit = facilityHit(hit, facility)
        return (
          <div key={facility.id}>
            <DirectoryRow
              level={1}
              heading={facility.name}
              badges={
                <CourseBadges hit={{ isPracticeFacility: true, isPrivate: facility.isPrivate }} />
              }
              title={onPick && `Play ${facility.name}`}
              onPick={onPick && (() => onPick(pickOf(asHit)))}
              action={studio?.courseAction(asHit)}
            />
            {facility.versions?.map(version => (
              <VersionRow key={version.id} level={2} hit={asHit} {...{ version, onPick, studio }} />
            ))}
          </div>
        )
      })}
    </>
  )
}

type ClubCourseProps = {
  hit: DirectoryHit
  course: ClubCourseListing
  title: string
  studio?: StudioRowActions
  onPick?: () => void
}

function ClubCourseRow({ hit, course, title, studio, onPick }: ClubCourseProps) {
  const asHit = clubCourseHit(hit, course)
  return (
    <DirectoryRow
      level={1}
      heading={course.name}
      badges={<CourseBadges hit={asHit} />}
      summary={joinParts([placeLine(hit), holesAndParText(course)])}
      title={onPick && title}
      onPick={onPick}
      action={studio?.courseAction(asHit)}
    />
  )
}

type VersionProps = Pick<RowBehaviour, 'onPick' | 'studio'> & {
  hit: DirectoryHit
  version: ListedVersion
  level?: 1 | 2
}

function VersionRow({ hit, version, onPick, studio, level = 1 }: VersionProps) {
  return (
    <DirectoryRow
      level={level}
      heading={version.title}
      badges={version.verified && <span title="Verified">✓</span>}
      summary={directoryClubSummary(hit, version)}
      title={onPick && `Play ${version.title}`}
      onPick={onPick && (() => onPick(pickOf(hit, { version })))}
      action={studio?.buildAction(version, hit)}
    />
  )
}
