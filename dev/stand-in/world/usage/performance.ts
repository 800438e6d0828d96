/** How fast the game runs, and how much memory it takes, by version, course and machine. */
import type {
  CourseBuildRow,
  MemorySetupRow,
  PerformanceRow,
  TelemetryInsights,
} from '../../../../server/types/telemetry'
import type { Course } from '../course/course'

type Versions = [version: string, share: number, speed: number][]

const released: Versions = [
  ['1.4.0', 0.7, 1],
  ['1.3.0', 0.2, 0.9],
  ['1.2.2', 0.05, 0.82],
]
const development: Versions = [['1.5.0-dev', 0.01, 1.06], ...released]

const gpus: [name: string, share: number, fps: number, memoryMb: number | null][] = [
  ['NVIDIA GeForce RTX 5080', 0.07, 141, 12_480],
  ['NVIDIA GeForce RTX 4070', 0.19, 112, 9410],
  ['NVIDIA GeForce RTX 3060', 0.17, 71, 8060],
  ['Apple M3 Pro', 0.05, 58, null],
  ['Intel Iris Xe Graphics', 0.01, 19, null],
]

export function performance(
  courses: Course[],
  installs: number,
  hasDev: boolean,
): TelemetryInsights['performance'] {
  const versions = hasDev ? development : released
  const rows = (share: number, fps: number, gpuMemoryMb: number | null = 8600) =>
    versions.map(([appVersion, part, speed]): PerformanceRow => {
      // Versions before the last did not measure memory.
      const isMeasured = appVersion !== '1.2.2'
      return {
        appVersion,
        installs: Math.max(1, Math.round(installs * share * part)),
        fps: fps * speed,
        fps1PctLow: fps * speed * 0.61,
        gpuMs: isMeasured ? 820 / (fps * speed) : null,
        hitchesPerMinute: 0.9 / speed ** 4,
        ...memory(isMeasured ? 6900 / speed : null, gpuMemoryMb),
      }
    })
  const played = playedCourses(courses)
  return {
    byVersion: rows(1, 84),
    byCourse: [
      ...played.flatMap(({ id, name, projectId }, index) =>
        rows(0.3 / (index + 1), 92 - index * 7).map(row => ({
          ...row,
          courseId: id,
          name,
          source: projectId ? 'user' : 'directory',
        })),
      ),
      ...rows(0.01, 63).map(row => ({ ...row, courseId: goneCourse, name: null, source: null })),
    ],
    byGpu: gpus.flatMap(([gpuName, share, fps, memoryMb]) =>
      rows(share, fps, memoryMb).map(row => ({ ...row, gpuName })),
    ),
    memoryBySetup: played.slice(0, 3).flatMap((course, index) =>
      setups.map(
        ([os, shaderModel, scalability, share, peakMb]): MemorySetupRow => ({
          courseId: course.id,
          name: course.name,
          source: course.projectId ? 'user' : 'directory',
          os,
          shaderModel,
          scalability,
          samples: Math.round((installs * share * 40) / (index + 1)),
          installs: Math.max(1, Math.round((installs * share) / (index + 1))),
          ...memory(peakMb * (1 - index * 0.08), os === 'Windows' ? peakMb * 1.1 : null),
          headroomMbMin: os === 'iOS' ? 212 : null,
        }),
      ),
    ),
  }
}

const goneCourse = '6d1f0a34-2b77-4c11-9d5e-07be0f5a11c2'

const setups: [os: string, shader: string, preset: number | null, share: number, peakMb: number][] =
  [
    ['Windows', 'SM6', 3, 0.11, 9100],
    ['Windows', 'SM6', 2, 0.16, 7600],
    ['Windows', 'SM5', 0, 0.02, 4300],
    ['Windows', 'SM6', null, 0.02, 8800],
    ['macOS', 'Metal', 1, 0.02, 6100],
    ['iOS', 'Metal', -1, 0.01, 1010],
  ]

const playedCourses = (courses: Course[]) =>
  courses.filter(({ stage, isPractice }) => stage === 'ready' && !isPractice).slice(0, 5)

const memory = (peakMb: number | null, gpuMb: number | null) => ({
  memMbP50: peakMb && peakMb * 0.82,
  memMbP90: peakMb,
  memMbMax: peakMb && peakMb * 1.46,
  headroomMbMin: null,
  systemFreeMbMin: peakMb && Math.max(96, 9800 - peakMb),
  gpuMbP90: gpuMb,
})

export function courseBuilds(
  courses: Course[],
  installs: number,
): TelemetryInsights['courseMemory'] {
  const row = (share: number, peakMb: number | null, more?: Partial<CourseBuildRow>) => ({
    builds: Math.round(installs * share * 5),
    installs: Math.max(1, Math.round(installs * share)),
    peakMbP50: peakMb && peakMb * 0.8,
    peakMbP90: peakMb,
    peakMbMax: peakMb && peakMb * 1.7,
    retainedMbP50: peakMb && peakMb * 0.34,
    headroomMbMin: null,
    systemFreeMbMin: 640,
    gpuMbP50: 5200,
    secondsP50: peakMb && peakMb / 240,
    uncleanSessions: Math.round(installs * share * 0.06),
    ...more,
  })
  const phone = { headroomMbMin: 84, systemFreeMbMin: null, gpuMbP50: null }
  return {
    byPlatform: [
      { os: 'Windows', shaderModel: 'SM6', ...row(0.5, 7300) },
      { os: 'Windows', shaderModel: 'SM5', ...row(0.04, 5900, { uncleanSessions: 0 }) },
      { os: 'macOS', shaderModel: 'Metal', ...row(0.03, 6400, { gpuMbP50: null }) },
      { os: 'iOS', shaderModel: 'Metal', ...row(0.02, 980, phone) },
      // Too few to measure.
      { os: 'Linux', shaderModel: 'SM6', ...row(0.01, null, { uncleanSessions: 0 }) },
    ],
    byCourse: [
      ...playedCourses(courses).map(({ id, name }, index) => ({
        courseId: id,
        name,
        ...row(0.3 / (index + 1), 8100 - index * 900),
      })),
      { courseId: goneCourse, name: null, ...row(0.01, 3100) },
    ],
    byGpu: gpus.map(([gpuName, share, , gpuMb]) => ({
      gpuName,
      ...row(share, 7100, { gpuMbP50: gpuMb && gpuMb * 0.7 }),
    })),
  }
}
