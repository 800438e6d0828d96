import type { ElevationSourceGroup } from '../../../server/types/directory'

export const noElevationText =
  'No elevation data covers this course, so its terrain cannot be built.'

const tierLabels = new Map([
  ['lidar', 'LiDAR'],
  ['national', 'National DEM'],
])

/** What a survey is, how old and how complete, in one line. */
export function describeElevationSource(source: ElevationSourceGroup): string {
  const tier = source.tier ?? 'lidar'
  const origin = source.sourceLabel || source.source || 'unknown source'
  const survey = tier === 'lidar' && source.group ? cleanSurveyName(source.group) : ''
  const isSaid = origin.toLowerCase().includes(survey.toLowerCase())
  const { overlapPercent } = source
  const parts = [
    origin,
    isSaid ? null : survey,
    source.resolution,
    source.qualityLevel || source.pointDensity,
    typeof overlapPercent === 'number' ? `${Math.round(overlapPercent)}% cover` : null,
    source.year,
    source.cached ? 'terrain ready' : null,
    source.unprocessable ? 'files lack a CRS — will fail' : null,
  ]
  return `${tierLabels.get(tier) ?? 'Global 30 m'} — ${parts.filter(Boolean).join(' · ')}`
}

/** Parts of survey names that only say how the files are stored. */
const fileWords = /^(utm\d{1,2}[ns]?|mtm\d{1,2}|nad83|nad83csrs|csrs|wgs84|epsg\d+|las|laz|copc)$/i

/** Makes words of names such as `WA_KingCounty2021_utm10n_LAZ`. */
export function cleanSurveyName(name: string): string {
  return name
    .replace(/[_-]+/g, ' ')
    .replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2')
    .replace(/(\p{L})((?:19|20)\d\d)(?!\d)/gu, '$1 $2')
    .split(/\s+/)
    .filter(word => word && !fileWords.test(word))
    .join(' ')
}
