export type BagEntry = {
  id: string
  /** A club id, such as `driver` or `7i`. */
  club: string
  yardageSource: 'custom' | 'stats'
  yardage: number | null
  boostSource: 'global' | 'custom'
  boostPercent: number
  realCarryYards: number | null
  label: string | null
  role: 'bag' | 'trial'
  includesUntagged: boolean
  deletedAt: string | null
}

export type PlayerProfile = {
  id: string
  email: string | null
  displayName: string
  role: string
  handedness: 'right' | 'left'
  heightCm: number | null
  ratingGender: 'men' | 'women' | null
  bagEntries: BagEntry[]
  clubBuilds: BagEntry[]
  hasPassword: boolean
}

export type ProfileReply = { user: PlayerProfile }

export type ProfileUpdate = Partial<
  Pick<
    PlayerProfile,
    'displayName' | 'handedness' | 'heightCm' | 'ratingGender' | 'bagEntries' | 'clubBuilds'
  >
>
