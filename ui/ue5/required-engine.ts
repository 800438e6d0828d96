/** The Unreal Engine that the editor project is built for. */
export const requiredEngineVersion = '5.8.2'
export const requiredEngineFolder = 'UE_5.8'

export function engineVersionText(version: string | null, patch?: number | null): string {
  if (version === null) return 'unknown'
  return patch === null || patch === undefined ? version : `${version}.${patch}`
}
