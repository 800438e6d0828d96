import type { TelemetryInsights } from '../../../server/types/telemetry'
import { Card } from '../../kit/card'
import { AcquisitionPanel } from './acquisition-panel'
import { DailyActiveChart } from './daily-active-chart'
import { GameSettingsPanel } from './game-settings-panel'
import { courseName, formatCount, formatSeconds, formatShare } from './insight-figures'
import {
  CountAndShare,
  InsightStatTile,
  InsightTable,
  Muted,
  ValueShareTable,
} from './insight-widgets'
import styles from './insights.module.css'
import { actionName } from './match-texts'
import { CourseMemoryPanel, PerformancePanel } from './performance-panels'
import { RecentMatches } from './recent-matches'

export function InsightsPanels({ insights }: { insights: TelemetryInsights }) {
  const { days, summary, hardware } = insights
  return (
    <>
      <SummaryTiles days={days} summary={summary} />
      <Card title="Daily active" description="Installs that started the game each day">
        <DailyActiveChart daily={insights.daily} days={days} />
        <p className={styles.muted}>
          Launcher: {formatCount(summary.launcherInstalls)} installs · Web:{' '}
          {formatCount(summary.webVisitors)} browsers
        </p>
      </Card>
      <AcquisitionPanel acquisition={insights.acquisition} />
      <RoundsPanel rounds={insights.rounds} topCourses={insights.topCourses} />
      <Card
        title="Recent matches"
        description="Multiplayer matches, every player whose machine reported"
      >
        <RecentMatches matches={insights.matches} />
      </Card>
      <Card title="Launch monitors" description="By the installs that connected each device">
        <InsightTable
          rows={insights.launchMonitors}
          rowKey={({ device }) => device}
          bar={{ of: ({ installs }) => installs, width: '25%' }}
          columns={[
            { header: 'Device', isText: true, cell: ({ device }) => device },
            { header: 'Installs', cell: ({ installs }) => formatCount(installs) },
            { header: 'Sessions', cell: ({ sessions }) => formatCount(sessions) },
            { header: 'Shots', cell: ({ shots }) => formatCount(shots) },
            { header: 'Via SHK', cell: ({ viaShk, sessions }) => formatShare(viaShk, sessions) },
          ]}
        />
      </Card>
      <Card title="Hardware" description="Each install's latest game session">
        <div className={styles.columns}>
          <ValueShareTable rows={hardware.gpus} unit="GPU" />
          <div className={styles.stack}>
            <ValueShareTable rows={hardware.ramBuckets} unit="Memory" />
            <ValueShareTable rows={hardware.shaderModels} unit="Renderer" />
            <ValueShareTable rows={hardware.upscalers} unit="Upscaler" />
            <ValueShareTable rows={hardware.operatingSystems} unit="OS" />
          </div>
        </div>
      </Card>
      <GameSettingsPanel settings={insights.settings} />
      <PerformancePanel performance={insights.performance} />
      <CourseMemoryPanel courseMemory={insights.courseMemory} />
      <Card title="Versions" description="Sessions that ended in a crash, or never closed at all">
        <InsightTable
          rows={insights.versions}
          rowKey={({ app, appVersion }) => `${app}:${appVersion}`}
          columns={[
            { header: 'App', isText: true, cell: ({ app }) => <Muted>{app}</Muted> },
            { header: 'Version', isText: true, cell: ({ appVersion }) => appVersion },
            { header: 'Installs', cell: ({ installs }) => formatCount(installs) },
            { header: 'Sessions', cell: ({ sessions }) => formatCount(sessions) },
            {
              header: 'Crashed',
              cell: ({ crashes, sessions }) => <CountAndShare part={crashes} whole={sessions} />,
            },
            { header: 'Never closed', cell: ({ unclean }) => formatCount(unclean) },
          ]}
        />
      </Card>
      <Card
        title="Launcher startup"
        description="Sessions whose window came up, and that anyone then clicked or typed in. Shown but never used is what a black window looks like."
      >
        <InsightTable
          rows={insights.launcherStartup}
          rowKey={({ os, displayServer }) => `${os}:${displayServer}`}
          columns={[
            { header: 'OS', isText: true, cell: ({ os }) => os },
            {
              header: 'Display',
              isText: true,
              cell: ({ displayServer }) => <Muted>{displayServer || '—'}</Muted>,
            },
            { header: 'Sessions', cell: ({ sessions }) => formatCount(sessions) },
            { header: 'Window shown', cell: ({ shown, sessions }) => formatShare(shown, sessions) },
            { header: 'Used', cell: ({ used, sessions }) => formatShare(used, sessions) },
            { header: 'Never used', cell: ({ used, sessions }) => formatCount(sessions - used) },
            { header: 'Time to show', cell: ({ medianMsToShow }) => formatSeconds(medianMsToShow) },
          ]}
        />
      </Card>
      <div className={styles.columns}>
        <Card
          title="Launcher actions"
          description="What people do in the launcher, and how often it fails"
        >
          <InsightTable
            rows={insights.launcherActions}
            rowKey={({ name }) => name}
            columns={[
              { header: 'Action', isText: true, cell: ({ name }) => actionName(name) },
              { header: 'Uses', cell: ({ count }) => formatCount(count) },
              { header: 'Failed', cell: ({ failed, count }) => formatShare(failed, count) },
              { header: 'Median', cell: ({ medianMs }) => formatSeconds(medianMs) },
            ]}
          />
        </Card>
        <Card title="Pages" description="Launcher and web, ids folded out of the route">
          <InsightTable
            rows={insights.pages}
            rowKey={({ app, route }) => `${app}:${route}`}
            bar={{ of: ({ views }) => views, width: '25%' }}
            columns={[
              {
                header: 'Page',
                isText: true,
                cell: ({ app, route }) => (
                  <>
                    <Muted>{app}</Muted> {route}
                  </>
                ),
              },
              { header: 'Views', cell: ({ views }) => formatCount(views) },
            ]}
          />
        </Card>
      </div>
    </>
  )
}

function SummaryTiles({ days, summary }: Pick<TelemetryInsights, 'days' | 'summary'>) {
  const { activeInstalls, signedInInstalls, gameSessions, crashedSessions } = summary
  return (
    <section className={styles.tiles} aria-label="Summary">
      <InsightStatTile label="Active today" value={formatCount(summary.dau)} />
      <InsightStatTile label="Active this week" value={formatCount(summary.wau)} />
      <InsightStatTile
        label={`Active in ${days} days`}
        value={formatCount(activeInstalls)}
        hint={`${formatCount(summary.newInstalls)} new`}
      />
      <InsightStatTile
        label="Signed in"
        value={formatShare(signedInInstalls, activeInstalls)}
        hint={`${formatCount(activeInstalls - signedInInstalls)} local-only`}
      />
      <InsightStatTile
        label="Median session"
        value={`${formatCount(summary.medianSessionMinutes)} min`}
        hint={`${formatCount(gameSessions)} sessions`}
      />
      <InsightStatTile
        label="Crash rate"
        value={formatShare(crashedSessions, gameSessions)}
        hint={`${formatCount(crashedSessions)} crashed`}
      />
    </section>
  )
}

function RoundsPanel({ rounds, topCourses }: Pick<TelemetryInsights, 'rounds' | 'topCourses'>) {
  return (
    <Card
      title="Rounds"
      description="One per player. A host with two players at the machine and one online is both hot-seat and online."
    >
      <div className={styles.tiles}>
        <InsightStatTile label="Player rounds" value={formatCount(rounds.playerRounds)} />
        <InsightStatTile label="Matches" value={formatCount(rounds.matches)} />
        <InsightStatTile
          label="Finished"
          value={formatShare(rounds.completed, rounds.playerRounds)}
          hint={`${formatCount(rounds.abandoned)} abandoned`}
        />
        <InsightStatTile label="Solo" value={formatCount(rounds.solo)} />
        <InsightStatTile label="Hot-seat" value={formatCount(rounds.hotSeat)} />
        <InsightStatTile label="Online" value={formatCount(rounds.online)} />
        <InsightStatTile label="Avg holes" value={formatCount(rounds.avgHolesPlayed, 1)} />
      </div>
      <InsightTable
        rows={topCourses}
        rowKey={({ key }) => key}
        bar={{ of: ({ playerRounds }) => playerRounds, width: '25%' }}
        columns={[
          {
            header: 'Course',
            isText: true,
            cell: ({ key, name }) => name ?? <Muted>{courseName(name, key)}</Muted>,
          },
          { header: 'Source', isText: true, cell: ({ source }) => <Muted>{source ?? '—'}</Muted> },
          { header: 'Player rounds', cell: ({ playerRounds }) => formatCount(playerRounds) },
          { header: 'Installs', cell: ({ installs }) => formatCount(installs) },
          {
            header: 'Finished',
            cell: ({ completed, playerRounds }) => formatShare(completed, playerRounds),
          },
        ]}
      />
    </Card>
  )
}
