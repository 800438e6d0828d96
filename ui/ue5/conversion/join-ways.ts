/** The three things that can become of a converted design. */
import type { JoinPreview } from '../../../server/types/directory-ue5'

/**
 * The first two need a real course to join, while the third is open to any design. The value
 * picked here is also what the conversion is started with.
 */
export type Way = 'merge' | 'whole' | 'fantasy'

/**
 * The words for one way. The page shows does and pak below the label and joins them with a space
 * for tooltips, so each has to be made of full sentences.
 */
export type WayWords = {
  way: Way
  label: string
  action: string
  does: string
  pak: string
}

/**
 * Shared by both ways of joining. Keeping the course as a fantasy course is the one way that stops
 * the pak, and has its own words.
 */
const keepsPlaying = 'Your UE5 course keeps playing until you retire it afterwards.'

/** Only a copy of a real course has one to join. */
export const waysFor = (into: JoinPreview['into'] | undefined): WayWords[] => [
  ...(into
    ? ([
        {
          way: 'merge',
          label: `Merge into ${into.name}`,
          action: `Merge into ${into.name}`,
          does: `Your shapes, tees and pins go onto the real ${into.name}. Where yours overlap its own shapes, yours win; the rest of its golf stays.`,
          pak: keepsPlaying,
        },
        {
          way: 'whole',
          label: `Add it whole to ${into.name}`,
          action: `Add it to ${into.name}`,
          does: `Your course goes onto the real ${into.name} as you made it: its golf inside your course's area is replaced by yours. Its buildings, roads, water and trees stay.`,
          pak: keepsPlaying,
        },
      ] as const)
    : []),
  {
    way: 'fantasy',
    label: 'Keep it as its own fantasy course',
    action: 'Make it a fantasy course and stop the UE5 pak',
    does: 'It stays in a world of its own, exactly as you made it, and plays as a runtime course. Nothing goes onto the real world.',
    pak: 'Your UE5 pak stops being playable: players can no longer play the UE5 build of this course.',
  },
]
