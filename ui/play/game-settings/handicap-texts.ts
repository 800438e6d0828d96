/** Why a round does or does not count toward the player's handicap. */

export const HandicapExclusion = {
  InProgress: 'inProgress',
  UnknownFormat: 'unknownFormat',
  Format: 'format',
  Par3Tee: 'par3Tee',
  MockShot: 'mockShot',
  NoTee: 'noTee',
  UnratedTee: 'unratedTee',
  NoCard: 'noCard',
  CardRating: 'cardRating',
  TooFewHoles: 'tooFewHoles',
  NotARatedNine: 'notARatedNine',
  AwaitingIndex: 'awaitingIndex',
} as const

/**
 * The keys repeat the values of `HandicapExclusion` by hand, so a new reason needs an entry here
 * as well. The type is widened to plain strings so that a reason unknown to this code can be
 * looked up without a cast.
 */
const exclusionTexts: ReadonlyMap<string, string> = new Map([
  ['inProgress', "The round isn't finished"],
  ['unknownFormat', 'No game format was recorded for this round'],
  [
    'format',
    "Scramble, shamble and alternate shot don't count toward a handicap: the score isn't your own ball",
  ],
  ['par3Tee', "The Par 3 tee isn't rated"],
  ['mockShot', 'A shot was entered by hand rather than measured'],
  ['noTee', 'No tee was recorded'],
  ['unratedTee', 'This tee has no course rating and slope for your rating set'],
  ['noCard', 'The course has no scorecard to score the holes against'],
  ['cardRating', "This tee's course rating doesn't fit its scorecard"],
  ['tooFewHoles', 'Fewer than 9 holes were played'],
  ['notARatedNine', '9 holes count only as the front or back nine'],
  ['awaitingIndex', 'Converted to 18 holes once you have a Handicap Index (54 holes posted)'],
])

export const countsTowardIndexText =
  'Counts toward your Handicap Index: one of the lowest of your last 20'
export const notCountedText =
  'Not counted: your index uses the lowest of your last 20 differentials'

/**
 * No reason gives undefined rather than a text, so a caller can leave the line out. A reason
 * without an entry still gets a general sentence instead of its raw name.
 */
export const handicapExclusionText = (reason?: string | null): string | undefined =>
  reason ? (exclusionTexts.get(reason) ?? "This round doesn't count toward a handicap") : undefined

/**
 * Shortens the reason to one word: `awaitingIndex` reads "Pending", and other reasons, unknown
 * ones included, read "Excluded".
 */
export function handicapStatusText(reason?: string | null): string {
  // An unfinished round has nothing to report yet, so it reads like one without a reason.
  if (!reason || reason === HandicapExclusion.InProgress) return '--'
  return reason === HandicapExclusion.AwaitingIndex ? 'Pending' : 'Excluded'
}
