/** The Unreal Engine that the editor project is built for, and where players get it. */
export const requiredEngineGeneration = '5.8'
/** Its first patch that will do. */
export const requiredEnginePatch = 2
export const requiredEngineVersion = `${requiredEngineGeneration}.${requiredEnginePatch}`
export const requiredEngineFolder = `UE_${requiredEngineGeneration}`
export const engineDownloadPage = 'https://www.unrealengine.com/download'

export function engineVersionText(version: string | null, patch?: number | null): string {
  if (version === null) return 'unknown'
  return patch === null || patch === undefined ? version : `${version}.${patch}`
}
