/** Everything the stand-in server remembers. It lives in memory and starts afresh with it. */
import { type Account, seedAccounts } from './accounts'
import { seedAnnouncements, seedReleaseNotes } from './news'

export type Row = { id: string; [field: string]: unknown }

export type State = {
  accounts: Account[]
  announcements: Row[]
  releaseNotes: Row[]
  /** Gives the ids of new rows. */
  nextId(kind: string): string
}

export function seedState(): State {
  let count = 100
  return {
    accounts: seedAccounts(),
    announcements: seedAnnouncements(),
    releaseNotes: seedReleaseNotes(),
    nextId: kind => `${kind}-${++count}`,
  }
}
