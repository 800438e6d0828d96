import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { telemetryApi } from '../frame/api/server'
import { Page } from '../frame/page'
import { ReadState } from '../frame/read-state'
import { Checkbox } from '../kit/checkbox'
import { PageHeader } from '../kit/page-header'
import { InsightsPanels } from './insights/insights-panels'
import admin from './shared/admin.module.css'

const insightWindows = [
  { days: 7, label: '7 days' },
  { days: 30, label: '30 days' },
  { days: 90, label: '90 days' },
  { days: 365, label: '1 year' },
]

export default function AdminInsightsPage() {
  const [days, setDays] = useState(30)
  const [includeDev, setIncludeDev] = useState(false)
  const insights = useQuery({
    queryKey: ['admin', 'telemetry-insights', days, includeDev],
    queryFn: () => telemetryApi.insights(days, includeDev),
    staleTime: 60_000,
  })

  return (
    <Page className={admin.page}>
      <PageHeader
        title="Insights"
        description="Game, launcher and web usage. People are counted by install, signed in or not."
        actions={
          <div className={admin.buttons}>
            <fieldset className={admin.choices} aria-label="Window">
              {insightWindows.map(one => (
                <button
                  key={one.days}
                  type="button"
                  className={admin.chip}
                  aria-pressed={one.days === days}
                  onClick={() => setDays(one.days)}
                >
                  {one.label}
                </button>
              ))}
            </fieldset>
            <Checkbox
              label="Include dev builds"
              checked={includeDev}
              onChange={event => setIncludeDev(event.target.checked)}
            />
          </div>
        }
      />
      {insights.data ? (
        <InsightsPanels insights={insights.data} />
      ) : (
        <ReadState read={insights} failed="The insights couldn't be loaded." />
      )}
    </Page>
  )
}
