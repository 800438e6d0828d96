export function startStandIn(): Promise<Record<string, string>>
export function buildStandInGame(): Promise<Record<string, string>>
