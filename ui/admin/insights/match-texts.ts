import type { InsightMatch } from '../../../server/types/telemetry'

type Player = InsightMatch['players'][number]

export function matchFacts({ playerCount, machines, players }: InsightMatch): string {
  const silent = playerCount - players.length
  const facts = `${playerCount} players on ${machines} machine${machines === 1 ? '' : 's'}`
  return silent > 0 ? `${facts} · ${silent} not reporting` : facts
}

export const playerName = ({
  displayName,
  profileId,
}: Pick<Player, 'displayName' | 'profileId'>): string =>
  displayName ?? (profileId ? 'Local profile' : 'Guest')

export const playerProgress = ({ holesPlayed, endState }: Player): string =>
  `${holesPlayed} holes, ${endState ?? 'in play'}`

export const actionName = (name: string): string => name.replace(/^launcher\./, '')
