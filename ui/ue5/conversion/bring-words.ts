/** The words in which bringing a design's meshes over is followed. */
import type { BringPhase } from './bring-assets'

/**
 * An entry's place here has to equal the index that bringStepIndex gives for it.
 */
export const bringSteps = [
  { id: 'export', label: 'Export from your UE5 project' },
  { id: 'bring', label: 'Convert and upload each mesh' },
  { id: 'place', label: 'Place them on the course' },
] as const

/** Past the last one when all are done. */
export function bringStepIndex(step: BringPhase['step'] | 'export'): number {
  // Converting and uploading share an index, so a change between the two leaves the same entry
  // under way.
  const indexes = { export: 0, convert: 1, upload: 1, place: 2, done: 3 }
  return indexes[step]
}

export function formatElapsed(milliseconds: number): string {
  // Part of a second is dropped and a negative time counts as zero. 3,725,000 ms gives 3725
  // seconds: 1 hour, 62 % 60 = 2 minutes and 5 seconds, read as 1:02:05.
  const total = Math.max(0, Math.floor(milliseconds / 1000))
  const [hours, minutes, seconds] = [
    Math.floor(total / 3600),
    Math.floor(total / 60) % 60,
    total % 60,
  ]
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  return hours > 0
    ? `${hours}:${twoDigits(minutes)}:${twoDigits(seconds)}`
    : `${minutes}:${twoDigits(seconds)}`
}

/**
 * Counts 1024 × 1024 bytes to the megabyte and rounds, so less than half of one reads 0 MB.
 */
export const formatMegabytes = (bytes: number) => `${Math.round(bytes / 1024 ** 2)} MB`
