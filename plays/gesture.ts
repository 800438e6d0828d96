import type { Player } from './player'

/** Takes one of them, by a number that the play has for the gesture. */
export type PickOne = <const Entries extends readonly unknown[]>(
  from: Entries,
) => Entries extends readonly [unknown, ...unknown[]]
  ? Entries[number]
  : Entries[number] | undefined

/** Something that a player does; nothing where it can't be done just now. */
export type Gesture = (player: Player, pick: PickOne) => unknown

export function pickBy(number: number): PickOne {
  let left = number
  return (from => {
    const entry = from[left % from.length]
    left = Math.floor(left / from.length)
    return entry
  }) as PickOne
}
