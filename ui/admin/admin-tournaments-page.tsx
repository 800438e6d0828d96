import { useState } from 'react'
import { keepText, keptText } from '../frame/kept-text'
import { Page } from '../frame/page'
import { PageHeader } from '../kit/page-header'
import admin from './shared/admin.module.css'
import { DivisionsPanel } from './tournaments/divisions-panel'
import { SchedulePanel } from './tournaments/schedule-panel'
import { SeasonsPanel } from './tournaments/seasons-panel'
import { SetupsPanel } from './tournaments/setups-panel'
import { useSeasons } from './tournaments/tournament-queries'

const seasonKey = 'admin:season'

export default function AdminTournamentsPage() {
  const seasons = useSeasons().data?.seasons ?? []
  const [pickedId, setPickedId] = useState<string | null>(null)
  const lastId = pickedId ?? keptText(seasonKey)
  const season = seasons.find(({ id }) => id === lastId) ?? seasons[0]
  // A season that a colleague adds must not take its place under a half-filled form.
  if (season && pickedId === null) setPickedId(season.id)
  const pick = (id: string) => {
    setPickedId(id)
    keepText(seasonKey, id)
  }

  return (
    <Page className={admin.page}>
      <PageHeader title="Tournaments" />
      <SeasonsPanel selected={season} onSelect={pick} />
      <SetupsPanel />
      {season && (
        <>
          <DivisionsPanel seasonId={season.id} />
          <SchedulePanel seasonId={season.id} />
        </>
      )}
    </Page>
  )
}
