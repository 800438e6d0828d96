export function startStandIn(): Promise<Record<string, string>>
export function buildStandInGame(folder?: string): Promise<Record<string, string>>
