import type { DirectoryHit } from '../../../server/types/directory'

type Venue = { clubName: string | null; courseName: string }

/** Many clubs have one course, which carries their name. */
export const venueText = ({ clubName, courseName }: Venue): string =>
  clubName && clubName !== courseName ? `${clubName} — ${courseName}` : courseName

export const hitText = ({ clubName, name }: DirectoryHit): string =>
  venueText({ clubName, courseName: name })

export const placeText = ({ city, state, country }: DirectoryHit): string =>
  [city, state, country].filter(Boolean).join(', ')
