import type { Player } from './player'
import type { Thing } from './shown'

/** Takes one of them, by a number that the play has for the gesture. */
export type PickOne = <const Entries extends readonly unknown[]>(
  from: Entries,
) => Entries extends readonly [unknown, ...unknown[]]
  ? Entries[number]
  : Entries[number] | undefined

/** What has to show of one thing after a gesture: what was typed or chosen for it, and where it was put. */
export type Outcome = Partial<Thing> & { isGone?: true }

export type Done = readonly Outcome[] | Outcome | Promise<void> | undefined | void

/** Something that a player does; nothing where it can't be done just now. */
export type Gesture = (player: Player, pick: PickOne) => Done

export function pickBy(number: number): PickOne {
  let left = number
  return (from => {
    if (from.length === 0) return
    const entry = from[left % from.length]
    left = Math.floor(left / from.length)
    return entry
  }) as PickOne
}
