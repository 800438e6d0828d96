/** The accounts everyone can sign in with. All have the same password. */
import type { BagEntry } from '../../../server/types/profile'
import { seedBag, seedClubBuilds } from './players/bag'

const seedPassword = 'teskgolf'

export type Account = {
  id: string
  email: string
  displayName: string
  role: 'player' | 'admin'
  password: string
  isConfirmed: boolean
  /** How many of its logins have expired. */
  expiredLogins: number
  handedness: 'right' | 'left'
  heightCm: number | null
  ratingGender: 'men' | 'women' | null
  bagEntries: BagEntry[]
  clubBuilds: BagEntry[]
}

export const newAccount = (
  given: Pick<Account, 'id' | 'email' | 'displayName'> & Partial<Account>,
): Account => ({
  role: 'player',
  password: seedPassword,
  isConfirmed: true,
  expiredLogins: 0,
  handedness: 'right',
  heightCm: null,
  ratingGender: null,
  bagEntries: [],
  clubBuilds: [],
  ...given,
})

export const seedAccounts = (): Account[] => [
  newAccount({
    id: 'player-1',
    email: 'player@tesk.test',
    displayName: 'Pia Player',
    heightCm: 172,
    ratingGender: 'women',
    bagEntries: seedBag(),
    clubBuilds: seedClubBuilds(),
  }),
  newAccount({
    id: 'player-2',
    email: 'player2@tesk.test',
    displayName: 'Second Player',
    handedness: 'left',
  }),
  newAccount({ id: 'admin-1', email: 'admin@tesk.test', displayName: 'Ada Admin', role: 'admin' }),
  newAccount({
    id: 'player-3',
    email: 'new@tesk.test',
    displayName: 'New Player',
    isConfirmed: false,
  }),
]
