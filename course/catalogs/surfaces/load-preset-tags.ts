import type { OsmTags, PresetTags } from './shape-colours'

type Preset = { tags: OsmTags; addTags?: OsmTags }

/** There are many presets and few shapes need them, so they are fetched on demand. */
export async function loadPresetTags(): Promise<PresetTags> {
  const { default: presets } = await import(
    '@openstreetmap/id-tagging-schema/dist/presets.min.json'
  )
  const presetIndex = new Map<string, Preset>(Object.entries(presets))
  return key => {
    const preset = key.startsWith('id:') ? presetIndex.get(key.slice(3)) : undefined
    if (!preset) return undefined
    const set = Object.entries(preset.addTags ?? preset.tags).filter(([, value]) => value !== '*')
    return Object.fromEntries(set)
  }
}
