/** Lets a player choose what stays of several listings that are merged. */
import { useQuery } from '@tanstack/react-query'
import { type ComponentProps, useEffect, useMemo, useRef, useState } from 'react'
import type {
  ClubMergePicks,
  ClubMergePreview,
  MergePicks,
  MergePreview,
} from '../../server/types/directory-merges'
import { directoryApi } from '../frame/api/server'
import { ReadState } from '../frame/read-state'
import { directoryQueryKeys } from './course-queries'
import {
  clubAddressLine,
  clubMergeSummary,
  courseMergeSummary,
  mergeCardSummary,
  mergeLetter,
} from './listing-texts'
import { MergeChoiceGroup, type MergeOption } from './merge-choice-group'
import styles from './merge-choice-group.module.css'

const previewStaleMs = 60_000

/** The server's defaults until the player chooses, and again for another set of listings. */
function useMergePicks<Picks>(
  ids: readonly string[],
  defaults: Picks | undefined,
  onChange: (picks: Picks | null) => void,
) {
  const key = [...ids].sort().join()
  const [own, setOwn] = useState<{ key: string; picks: Picks } | null>(null)
  const picks = ids.length < 2 ? null : own?.key === key ? own.picks : (defaults ?? null)
  const report = useRef(onChange)
  useEffect(() => {
    report.current = onChange
  })
  useEffect(() => report.current(picks), [picks])
  const change = (choice: Partial<Picks>) =>
    picks && setOwn({ key, picks: { ...picks, ...choice } })
  return { picks, change }
}

type DistinctChoiceProps = Omit<ComponentProps<typeof MergeChoiceGroup>, 'options'> & {
  all: readonly MergeOption[]
  textOf: (option: MergeOption) => string
}

/** One option for each different text; the last listing stands for it, at the first one's place. */
function DistinctChoice({ all, textOf, picked, ...group }: DistinctChoiceProps) {
  const byText = new Map(all.map(option => [textOf(option), option]))
  if (byText.size < 2) return null
  const own = all.find(({ id }) => id === picked)
  const shown = own && byText.get(textOf(own))
  return <MergeChoiceGroup {...group} options={[...byText.values()]} picked={shown?.id ?? picked} />
}

const nameOf = ({ name }: MergeOption) => name
const hintOf = ({ hint }: MergeOption) => hint

/** The preview's listings in the order they were ticked. */
function inTickOrder<Listing>(
  ids: readonly string[],
  listings: readonly Listing[],
  idOf: (listing: Listing) => string,
) {
  const byId = new Map(listings.map(listing => [idOf(listing), listing]))
  return ids.flatMap(id => byId.get(id) ?? [])
}

export function ListingMergePicker({
  courseIds,
  onChange,
}: {
  courseIds: readonly string[]
  onChange: (picks: MergePicks | null) => void
}) {
  const preview = useQuery({
    queryKey: directoryQueryKeys.mergePreview([...courseIds].sort()),
    queryFn: () => directoryApi.previewMerge([...courseIds]),
    enabled: courseIds.length > 1,
    staleTime: previewStaleMs,
    meta: { quiet: true },
  })
  const { data } = preview
  const { picks, change } = useMergePicks(courseIds, data?.defaults, onChange)
  const { listings, cards } = useMemo(() => courseOptions(courseIds, data), [courseIds, data])
  if (courseIds.length < 2) return null
  if (!picks) {
    return (
      <ReadState
        read={preview}
        loading="Looking the listings up…"
        failed="Could not look the listings up."
      />
    )
  }
  return (
    <div className={styles.choices}>
      <MergeChoiceGroup
        label="Listing that stays"
        options={listings}
        picked={picks.survivorId}
        onPick={survivorId => change({ survivorId })}
        title={({ letter, name }) =>
          `${letter} · ${name} stays; the others' rounds, records and favourites move onto it`
        }
      />
      <DistinctChoice
        label="Name"
        all={listings}
        textOf={nameOf}
        picked={picks.nameFrom}
        onPick={nameFrom => change({ nameFrom })}
        title={({ letter, name }) => `The course is called ${name} (${letter}'s name)`}
      />
      {cards.length > 1 && (
        <MergeChoiceGroup
          label="Scorecard"
          options={cards}
          picked={picks.cardFrom}
          onPick={cardFrom => change({ cardFrom })}
          title={({ letter, name, hint }) => `Keep ${letter} · ${name}'s scorecard: ${hint}`}
        />
      )}
    </div>
  )
}

function courseOptions(ids: readonly string[], preview?: MergePreview) {
  const listings = inTickOrder(ids, preview?.listings ?? [], listing => listing.courseId)
  const clubs = new Set(listings.map(({ clubName }) => clubName?.trim().toLowerCase() ?? ''))
  const option = ({ courseId: id, name }: (typeof listings)[number], hint: string) => ({
    id,
    letter: mergeLetter(ids, id),
    name,
    hint,
  })
  return {
    listings: listings.map(one => option(one, courseMergeSummary(one, clubs.size > 1))),
    cards: listings.filter(({ card }) => card).map(one => option(one, mergeCardSummary(one))),
  }
}

export function ClubMergePicker({
  clubIds,
  onChange,
}: {
  clubIds: readonly string[]
  onChange: (picks: ClubMergePicks | null) => void
}) {
  const preview = useQuery({
    queryKey: directoryQueryKeys.clubMergePreview([...clubIds].sort()),
    queryFn: () => directoryApi.previewClubMerge([...clubIds]),
    enabled: clubIds.length > 1,
    staleTime: previewStaleMs,
    retry: false,
    meta: { quiet: true },
  })
  const { data } = preview
  const { picks, change } = useMergePicks(clubIds, data?.defaults, onChange)
  const { clubs, addressed } = useMemo(() => clubOptions(clubIds, data), [clubIds, data])
  if (clubIds.length < 2) return null
  if (!picks) {
    return (
      <ReadState
        read={preview}
        loading="Looking the clubs up…"
        failed="Could not look the clubs up."
      />
    )
  }
  return (
    <div className={styles.choices}>
      <MergeChoiceGroup
        label="Club that stays"
        options={clubs}
        picked={picks.survivorId}
        onPick={survivorId => change({ survivorId })}
        title={({ letter, name }) =>
          `${letter} · ${name} stays; every course, favourite and round of the others moves onto it`
        }
      />
      <DistinctChoice
        label="Name"
        all={clubs}
        textOf={nameOf}
        picked={picks.nameFrom}
        onPick={nameFrom => change({ nameFrom })}
        title={({ letter, name }) => `The club is called ${name} (${letter}'s name)`}
      />
      <DistinctChoice
        label="Address"
        all={addressed}
        textOf={hintOf}
        picked={picks.addressFrom}
        onPick={addressFrom => change({ addressFrom })}
        title={({ letter, name, hint }) => `Keep ${letter} · ${name}'s address: ${hint}`}
      />
    </div>
  )
}

function clubOptions(ids: readonly string[], preview?: ClubMergePreview) {
  const listings = inTickOrder(ids, preview?.listings ?? [], listing => listing.clubId)
  const option = ({ clubId: id, name }: (typeof listings)[number], hint: string) => ({
    id,
    letter: mergeLetter(ids, id),
    name,
    hint,
  })
  return {
    clubs: listings.map(club => option(club, clubMergeSummary(club))),
    addressed: listings.map(club => option(club, clubAddressLine(club))),
  }
}
