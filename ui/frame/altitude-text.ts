const feetPerMetre = 3.28084

export function altitudeText({ altitudeM }: { altitudeM?: number | null }): string | null {
  if (altitudeM === null || altitudeM === undefined) return null
  return `${Math.round(altitudeM * feetPerMetre).toLocaleString()} ft`
}
