import type {
  CourseBuildRow,
  MemorySetupRow,
  PerformanceRow,
  TelemetryInsights,
} from '../../../server/types/telemetry'
import { Card } from '../../kit/card'
import { courseName, formatCount, formatShare } from './insight-figures'
import { type Column, InsightTable, Muted } from './insight-widgets'
import {
  buildMemoryColumns,
  isKnown,
  memoryColumns,
  presetName,
  startsGroup,
} from './performance-columns'

type Named<Row> = Row & { key: string; name: string }

const sourced = (name: string, source: string | null | undefined) =>
  source ? `${name} · ${source}` : name

export function PerformancePanel({ performance }: Pick<TelemetryInsights, 'performance'>) {
  const { byVersion, byCourse, byGpu, memoryBySetup } = performance
  return (
    <Card
      title="Performance"
      description="Focused play on a course or the range, per game version: each course and GPU lists its versions newest first. FPS is frames over time across every sample. Memory is each window's worst moment: peak process memory, the least left (headroom to the limit on iOS, system free on desktop) and GPU."
    >
      <h3>By game version</h3>
      <PerformanceTable
        rows={byVersion.map(row => ({ ...row, key: row.appVersion, name: row.appVersion }))}
      />
      <PerformanceTable
        label="Course"
        rows={byCourse.map(row => ({
          ...row,
          key: row.courseId,
          name: sourced(courseName(row.name, row.courseId), row.source),
        }))}
      />
      <PerformanceTable
        label="GPU"
        rows={byGpu.map(row => ({ ...row, key: row.gpuName, name: row.gpuName }))}
      />
      <h3>Gameplay memory by course and setup</h3>
      <SetupMemoryTable rows={memoryBySetup} />
    </Card>
  )
}

type PerformanceTableProps = { label?: string; rows: readonly Named<PerformanceRow>[] }

function PerformanceTable({ label, rows }: PerformanceTableProps) {
  const starts = (index: number) => startsGroup(rows, index)
  const name: Column<Named<PerformanceRow>>[] = label
    ? [{ header: label, isText: true, cell: (row, index) => starts(index) && row.name }]
    : []
  const gpuTime: Column<PerformanceRow>[] = rows.some(({ gpuMs }) => isKnown(gpuMs))
    ? [{ header: 'GPU ms', cell: ({ gpuMs }) => formatCount(gpuMs, 1) }]
    : []
  return (
    <InsightTable
      rows={rows}
      rowKey={({ key, appVersion }) => `${key}:${appVersion}`}
      hasRule={starts}
      bar={{ of: ({ fps }) => fps, width: '20%' }}
      columns={[
        ...name,
        {
          header: 'Version',
          isText: true,
          cell: ({ appVersion }) => <Muted>{appVersion}</Muted>,
        },
        { header: 'Installs', cell: ({ installs }) => formatCount(installs) },
        { header: 'FPS', cell: ({ fps }) => formatCount(fps) },
        { header: '1% low', cell: ({ fps1PctLow }) => formatCount(fps1PctLow) },
        ...gpuTime,
        {
          header: 'Hitches/min',
          cell: ({ hitchesPerMinute }) => formatCount(hitchesPerMinute, 1),
        },
        ...memoryColumns(rows).map(({ header, text }) => ({ header, cell: text })),
      ]}
    />
  )
}

function SetupMemoryTable({ rows }: { rows: readonly MemorySetupRow[] }) {
  return (
    <InsightTable
      rows={rows}
      rowKey={({ courseId, os, shaderModel, scalability }) =>
        [courseId, os, shaderModel, scalability ?? '-'].join('/')
      }
      bar={{ of: ({ memMbP90 }) => memMbP90, width: '17%' }}
      columns={[
        {
          header: 'Course',
          isText: true,
          cell: ({ courseId, name, source }) => (
            <>
              {courseName(name, courseId)} {source && <Muted>· {source}</Muted>}
            </>
          ),
        },
        {
          header: 'Platform',
          isText: true,
          cell: ({ os, shaderModel }) => `${os} · ${shaderModel}`,
        },
        { header: 'Preset', isText: true, cell: ({ scalability }) => presetName(scalability) },
        { header: 'Windows', cell: ({ samples }) => formatCount(samples) },
        { header: 'Installs', cell: ({ installs }) => formatCount(installs) },
        ...memoryColumns(rows).map(({ header, text }) => ({ header, cell: text })),
      ]}
    />
  )
}

export function CourseMemoryPanel({ courseMemory }: Pick<TelemetryInsights, 'courseMemory'>) {
  const { byPlatform, byCourse, byGpu } = courseMemory
  return (
    <Card
      title="Course generation memory"
      description="Runtime course builds. Headroom is to the process's own limit on iOS; desktop reports system free memory instead. Unclean = sessions that crashed or never closed after a build, which is how an out-of-memory kill shows."
    >
      <BuildMemoryTable
        label="Platform"
        rows={byPlatform.map(row => ({
          ...row,
          key: `${row.os}/${row.shaderModel}`,
          name: `${row.os} · ${row.shaderModel}`,
        }))}
      />
      <BuildMemoryTable
        label="Course"
        rows={byCourse.map(row => ({
          ...row,
          key: row.courseId,
          name: courseName(row.name, row.courseId),
        }))}
      />
      <BuildMemoryTable
        label="GPU"
        rows={byGpu.map(row => ({ ...row, key: row.gpuName, name: row.gpuName }))}
      />
    </Card>
  )
}

type BuildTableProps = { label: string; rows: readonly Named<CourseBuildRow>[] }

const BuildMemoryTable = ({ label, rows }: BuildTableProps) => (
  <InsightTable
    rows={rows}
    rowKey={({ key }) => key}
    bar={{ of: ({ peakMbP90 }) => peakMbP90, width: '17%' }}
    columns={[
      { header: label, isText: true, cell: ({ name }) => name },
      { header: 'Builds', cell: ({ builds }) => formatCount(builds) },
      { header: 'Installs', cell: ({ installs }) => formatCount(installs) },
      ...buildMemoryColumns(rows).map(({ header, text }) => ({ header, cell: text })),
      { header: 'Build s', cell: ({ secondsP50 }) => formatCount(secondsP50) },
      {
        header: 'Unclean',
        cell: ({ uncleanSessions, builds }) =>
          uncleanSessions > 0
            ? `${formatCount(uncleanSessions)} (${formatShare(uncleanSessions, builds)})`
            : '—',
      },
    ]}
  />
)
