import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import type { MergePicks } from '../../server/types/directory-merges'
import { directoryApi } from '../frame/api/server'
import { failureText } from '../frame/failure-text'
import { directoryQueryKeys } from './course-queries'
import styles from './listing-merge-picker.module.css'
import { courseMergeSummary, mergeCardSummary, mergeLetter } from './listing-texts'
import { MergeChoiceGroup } from './merge-choice-group'

type Props = {
  /** In the order they were ticked. */
  courseIds: readonly string[]
  /** Null until there is something to choose from. */
  onChange(picks: MergePicks | null): void
}

/** What the course keeps that several listings become. */
export function ListingMergePicker({ courseIds, onChange }: Props) {
  const isAsked = courseIds.length > 1
  const sorted = courseIds.toSorted()
  const set = sorted.join()
  const { data, error } = useQuery({
    queryKey: directoryQueryKeys.mergePreview(sorted),
    queryFn: () => directoryApi.previewMerge([...courseIds]),
    enabled: isAsked,
    staleTime: 60_000,
    meta: { quiet: true },
  })
  const [own, setOwn] = useState<{ set: string; picks: MergePicks } | null>(null)
  const picks = isAsked && data ? (own?.set === set ? own.picks : data.defaults) : null
  useEffect(() => onChange(picks), [onChange, picks])

  if (!isAsked) return null
  if (!data || !picks) {
    return (
      <p>
        {error ? failureText(error, 'Could not look the listings up') : 'Looking the listings up…'}
      </p>
    )
  }

  const listings = courseIds.flatMap(id => data.listings.find(one => one.courseId === id) ?? [])
  const clubs = new Set(listings.map(({ clubName }) => clubName?.trim().toLowerCase() ?? ''))
  const options = listings.map(one => ({
    id: one.courseId,
    letter: mergeLetter(courseIds, one.courseId),
    name: one.name,
    hint: courseMergeSummary(one, clubs.size > 1),
    card: one.card && mergeCardSummary(one),
  }))
  const names = [...new Map(options.map(option => [option.name, option])).values()]
  const cards = options.flatMap(option => (option.card ? { ...option, hint: option.card } : []))
  const pick = (choice: Partial<MergePicks>) => setOwn({ set, picks: { ...picks, ...choice } })
  const nameOf = (id: string) => options.find(option => option.id === id)?.name

  return (
    <div className={styles.groups}>
      <MergeChoiceGroup
        label="Listing that stays"
        options={options}
        picked={picks.survivorId}
        onPick={survivorId => pick({ survivorId })}
        title={({ letter, name }) =>
          `${letter} · ${name} stays; the others' rounds, records and favourites move onto it`
        }
      />
      {names.length > 1 && (
        <MergeChoiceGroup
          label="Name"
          options={names}
          // Of several listings with one name, only one is offered.
          picked={names.find(({ name }) => name === nameOf(picks.nameFrom))?.id ?? picks.nameFrom}
          onPick={nameFrom => pick({ nameFrom })}
          title={({ letter, name }) => `The course is called ${name} (${letter}'s name)`}
        />
      )}
      {cards.length > 1 && (
        <MergeChoiceGroup
          label="Scorecard"
          options={cards}
          picked={picks.cardFrom}
          onPick={cardFrom => pick({ cardFrom })}
          title={({ letter, name, hint }) => `Keep ${letter} · ${name}'s scorecard: ${hint}`}
        />
      )}
    </div>
  )
}
