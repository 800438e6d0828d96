import type { DirectoryHit } from '../../../server/types/directory'
import { venueName } from '../../player/competitions/tournament-texts'

export const hitText = ({ clubName, name }: DirectoryHit): string =>
  venueName({ clubName: clubName ?? '', courseName: name })

export const placeText = ({ city, state, country }: DirectoryHit): string =>
  [city, state, country].filter(Boolean).join(', ')
