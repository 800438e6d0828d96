import type { TelemetryInsights } from '../../../server/types/telemetry'
import { Card } from '../../kit/card'
import { formatCount, formatShare, sumOf } from './insight-figures'
import { CountAndShare, InsightStatTile, InsightTable, Muted } from './insight-widgets'
import styles from './insights.module.css'

export function AcquisitionPanel({ acquisition }: Pick<TelemetryInsights, 'acquisition'>) {
  const { daily, bySource } = acquisition
  const downloads = sumOf(daily, day => day.downloads)
  const newLaunchers = sumOf(daily, day => day.newLaunchers)

  return (
    <Card
      title="Acquisition"
      description="Website visitors by their first visit's source. Mobile visitors can't install the launcher; Playing counts only those who signed in on the website."
    >
      <div className={styles.tiles}>
        <InsightStatTile
          label="New visitors"
          value={formatCount(sumOf(daily, day => day.newVisitors))}
        />
        <InsightStatTile label="Downloads" value={formatCount(downloads)} />
        <InsightStatTile
          label="New launchers"
          value={formatCount(newLaunchers)}
          hint="first run on a machine"
        />
        <InsightStatTile
          label="Launchers per download"
          value={formatShare(newLaunchers, downloads)}
        />
      </div>
      <InsightTable
        rows={bySource}
        rowKey={({ source, medium, campaign, content }) =>
          [source, medium, campaign, content].join('|')
        }
        bar={{ of: ({ visitors }) => visitors, width: '17%' }}
        columns={[
          {
            header: 'Source',
            isText: true,
            cell: ({ source, medium, campaign, content }) => (
              <>
                {source} <Muted>{[medium, campaign, content].filter(Boolean).join(' · ')}</Muted>
              </>
            ),
          },
          { header: 'Visitors', cell: ({ visitors }) => formatCount(visitors) },
          { header: 'Mobile', cell: ({ mobile, visitors }) => formatShare(mobile, visitors) },
          { header: 'Engaged', cell: ({ engaged, visitors }) => formatShare(engaged, visitors) },
          {
            header: 'Downloaded',
            cell: ({ downloaded, visitors }) => (
              <CountAndShare part={downloaded} whole={visitors} />
            ),
          },
          { header: 'Signed in', cell: ({ signedIn }) => formatCount(signedIn) },
          { header: 'Playing', cell: ({ playing }) => formatCount(playing) },
        ]}
      />
    </Card>
  )
}
