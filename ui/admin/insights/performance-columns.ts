/** Which columns the tables of frame rates and memory have, and how their rows group. */
import type { CourseBuildRow, MemorySetupRow } from '../../../server/types/telemetry'
import { formatMemory } from './insight-figures'

type PlayMemory = Pick<
  MemorySetupRow,
  'memMbP50' | 'memMbP90' | 'memMbMax' | 'headroomMbMin' | 'systemFreeMbMin' | 'gpuMbP90'
>

type MemoryColumn<Row> = {
  header: string
  field: keyof Row
  /** The figure that has to be known somewhere for the column to show; none shows it always. */
  shownBy?: keyof Row
}

const playColumns: readonly MemoryColumn<PlayMemory>[] = [
  { header: 'Mem p50', field: 'memMbP50', shownBy: 'memMbP90' },
  { header: 'Mem p90', field: 'memMbP90', shownBy: 'memMbP90' },
  { header: 'Mem max', field: 'memMbMax', shownBy: 'memMbP90' },
  { header: 'Min headroom', field: 'headroomMbMin', shownBy: 'headroomMbMin' },
  { header: 'Min system free', field: 'systemFreeMbMin', shownBy: 'systemFreeMbMin' },
  { header: 'GPU p90', field: 'gpuMbP90', shownBy: 'gpuMbP90' },
]

const buildColumns: readonly MemoryColumn<CourseBuildRow>[] = [
  { header: 'Peak p50', field: 'peakMbP50' },
  { header: 'Peak p90', field: 'peakMbP90' },
  { header: 'Peak max', field: 'peakMbMax' },
  { header: 'Retained p50', field: 'retainedMbP50' },
  { header: 'Min headroom', field: 'headroomMbMin', shownBy: 'headroomMbMin' },
  { header: 'Min system free', field: 'systemFreeMbMin', shownBy: 'systemFreeMbMin' },
  { header: 'GPU p50', field: 'gpuMbP50', shownBy: 'gpuMbP50' },
]

export const isKnown = (value: unknown): boolean => value !== null && value !== undefined

const shownColumns = <Row>(columns: readonly MemoryColumn<Row>[], rows: readonly Row[]) =>
  columns
    .filter(({ shownBy }) => !shownBy || rows.some(row => isKnown(row[shownBy])))
    .map(({ header, field }) => ({
      header,
      text: (row: Row) => formatMemory(row[field] as number | null),
    }))

export const memoryColumns = (rows: readonly PlayMemory[]) => shownColumns(playColumns, rows)
export const buildMemoryColumns = (rows: readonly CourseBuildRow[]) =>
  shownColumns(buildColumns, rows)

/** The name of a group stands on its first row only. */
export const startsGroup = (rows: readonly { key: string }[], index: number): boolean =>
  rows[index]?.key !== rows[index - 1]?.key

const graphicsPresetNames = ['Low', 'Medium', 'High', 'Epic', 'Cinematic']

export const presetName = (index: number | null): string =>
  index === null || index < 0 ? 'Custom' : (graphicsPresetNames[index] ?? String(index))
