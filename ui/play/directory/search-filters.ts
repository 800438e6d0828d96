/** What the directory is asked for. */
import type { SearchFilters } from '../../../server/types/directory'
import type { LatLon } from '../../../server/types/place'
import { directoryFilterFields } from '../../courses/listing-texts'

export const directoryToggles = [
  {
    key: 'playableNow',
    label: 'Playable now',
    title: 'Terrain is already cached, so the course builds immediately',
  },
  {
    key: 'hasUserVersion',
    label: 'Has a player version',
    title: 'Someone has published their own version of this course',
  },
  {
    key: 'hasScorecard',
    label: 'Has a scorecard',
    title: 'Real par, yardages and ratings',
  },
  {
    key: 'fantasy',
    label: 'User courses only',
    title: 'Only courses players made themselves, each in a world of its own',
  },
] as const

type TextFilter = (typeof directoryFilterFields)[number]['key']
export type DirectoryToggle = (typeof directoryToggles)[number]['key']

export type FilterChoices = Record<TextFilter, string> & {
  holes: string
  toggles: readonly DirectoryToggle[]
}

export const noFilters: FilterChoices = {
  country: '',
  state: '',
  city: '',
  designer: '',
  holes: '',
  toggles: [],
}

const filledTexts = (choices: FilterChoices) =>
  directoryFilterFields.flatMap(({ key }) => {
    const text = choices[key].trim()
    return text ? [[key, text] as const] : []
  })

export const countFilters = (choices: FilterChoices) =>
  filledTexts(choices).length + (Number(choices.holes) > 0 ? 1 : 0) + choices.toggles.length

const toHundredths = (degrees: number) => Math.round(degrees * 100) / 100

export function searchFilters(
  choices: FilterChoices,
  near: LatLon | null,
  isStudio: boolean,
): SearchFilters {
  const holes = Number.parseInt(choices.holes, 10)
  const { toggles } = choices
  return {
    ...Object.fromEntries(filledTexts(choices)),
    ...(holes > 0 && { holes }),
    ...Object.fromEntries(toggles.map(key => [key, true])),
    fantasy: toggles.includes('fantasy') ? 'only' : 'include',
    ...(near && { nearLat: toHundredths(near.lat), nearLon: toHundredths(near.lon) }),
    ...(isStudio && { withMyBuilds: true }),
    groupNines: true,
  }
}

export type DirectoryRequest = { text: string; filters: SearchFilters; page: number }

const typingRestMs = 250

/** Typing waits for its pause; a click does not. */
export const searchDelay = (text: string, choices: FilterChoices) =>
  text.trim() || filledTexts(choices).length > 0 ? typingRestMs : 0
