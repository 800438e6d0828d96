const feetPerMetre = 3.28084

export const feetOf = (metres: number | null | undefined): number | null =>
  metres === null || metres === undefined ? null : Math.round(metres * feetPerMetre)

export function altitudeText({ altitudeM }: { altitudeM?: number | null }): string | null {
  const feet = feetOf(altitudeM)
  return feet === null ? null : `${feet.toLocaleString()} ft`
}
