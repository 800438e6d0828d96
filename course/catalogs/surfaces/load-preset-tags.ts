import type { OsmTags, PresetTags } from './shape-colours'

/** The table is large and few shapes need it, so it is fetched on demand. */
export async function loadPresetTags(): Promise<PresetTags> {
  const { default: presets } = await import('./preset-tags.json')
  const presetIndex = new Map<string, OsmTags>(Object.entries(presets))
  return key => (key.startsWith('id:') ? presetIndex.get(key.slice(3)) : undefined)
}
