/**
 * How the game levels the ground under tees and smooths it along paths and rivers, and how a
 * shape's own settings travel in the course's drawing, where the game reads them.
 */

import { isPlainObject, parseJson } from '../../catalogs/json-value'
import type { GroundField } from '../../catalogs/surfaces/dig-profile'
import type { FlattenSettings, SmoothingSettings } from '../layout-document'

/**
 * `enabled` is a boolean and is written and read apart from the numeric fields.
 */
export type FlattenKey = Exclude<keyof FlattenSettings, 'enabled'>
export type SmoothingKey = Exclude<keyof SmoothingSettings, 'enabled'>

/**
 * `key` names the setting in the layout and `ueName` its member in the attribute's JSON. Writing
 * and reading both loop over this list, so a setting without an entry here is not carried. The
 * limits are not applied by either.
 */
export const flattenFields: readonly GroundField<FlattenKey>[] = [
  {
    key: 'boundaryInset',
    ueName: 'BoundaryInset',
    label: 'Boundary inset (loops)',
    help: 'Edge loops inside the outline that stay flat before the outside blend begins.',
    min: 0,
    step: 1,
  },
  {
    key: 'blendDistanceMeters',
    ueName: 'BlendDistanceMeters',
    label: 'Blend distance (m)',
    help: 'How far outside the shape the surrounding terrain is blended to the flattened height.',
    min: 0,
    step: 0.25,
  },
  {
    key: 'smoothingIterations',
    ueName: 'SmoothingIterations',
    label: 'Blend smoothing (iters)',
    help: 'Laplacian smoothing passes over the blend region. 0 = off, 2-4 smooths the transition on steep slopes, higher = softer.',
    min: 0,
    max: 20,
    step: 1,
  },
]

export const smoothingFields: readonly GroundField<SmoothingKey>[] = [
  {
    key: 'blendDistanceMeters',
    ueName: 'BlendDistanceMeters',
    label: 'Blend distance (m)',
    help: 'Distance over which neighbouring terrain is blended toward the boundary height.',
    min: 0,
    step: 0.25,
  },
  {
    key: 'iterations',
    ueName: 'Iterations',
    label: 'Iterations',
    help: "Interior smoothing passes. More = smoother and flatter; a light pass keeps the terrain's character.",
    min: 0,
    max: 200,
    step: 1,
  },
]

/**
 * These values also complete what an attribute leaves out. Changing one changes how drawings that
 * omit it are read back.
 */
export const flattenDefaults: Readonly<FlattenSettings> = {
  enabled: true,
  boundaryInset: 0,
  blendDistanceMeters: 2,
  smoothingIterations: 3,
}

/**
 * A surface without an entry has no smoothing: its attribute is written as empty text and read as
 * undefined.
 */
const smoothingDefaults: ReadonlyMap<string, Readonly<SmoothingSettings>> = new Map([
  ['path', { enabled: true, blendDistanceMeters: 1, iterations: 5 }],
  ['river', { enabled: true, blendDistanceMeters: 1, iterations: 40 }],
])

/**
 * Tees alone can be flattened; for other surfaces the undefined defaults switch off both writing
 * and reading.
 */
export const flattenDefaultsOf = (surface: string) =>
  surface === 'tee' ? flattenDefaults : undefined
export const smoothingDefaultsOf = (surface: string) => smoothingDefaults.get(surface)

type Escape = (text: string) => string
type Settings<Key extends string> = { enabled: boolean } & Record<Key, number>

/** The attribute with its leading blank, or empty text when the settings change nothing. */
export const flattenAttribute = (
  settings: FlattenSettings | null | undefined,
  surface: string,
  escapeAttribute: Escape,
) =>
  passAttribute(
    'data-flatten',
    settings,
    flattenDefaultsOf(surface),
    flattenFields,
    escapeAttribute,
  )

/**
 * Works for paths and rivers, the surfaces with smoothing defaults.
 */
export const smoothingAttribute = (
  settings: SmoothingSettings | null | undefined,
  surface: string,
  escapeAttribute: Escape,
) =>
  passAttribute(
    'data-smooth',
    settings,
    smoothingDefaultsOf(surface),
    smoothingFields,
    escapeAttribute,
  )

/** These read the unescaped value of the attribute. */
export const readFlattenAttribute = (value: string | null | undefined, surface: string) =>
  readPass(value, flattenDefaultsOf(surface), flattenFields)
/**
 * For a path, {"Iterations":10} gives enabled true, a blend distance of 1 and 10 iterations.
 */
export const readSmoothingAttribute = (value: string | null | undefined, surface: string) =>
  readPass(value, smoothingDefaultsOf(surface), smoothingFields)

/**
 * Writes just what differs from the surface's defaults. A tee with a blend distance of 4 and
 * defaults otherwise yields {"BlendDistanceMeters":4}, escaped for the attribute.
 */
function passAttribute<Key extends string>(
  name: string,
  settings: Settings<Key> | null | undefined,
  defaults: Settings<Key> | undefined,
  fields: readonly GroundField<Key>[],
  escapeAttribute: Escape,
): string {
  if (!settings || !defaults) return ''
  // The default is enabled, so only the switched-off state needs a member. It is written even if
  // all numbers are defaults, and anything but true counts as off.
  const own: [string, unknown][] = settings.enabled === true ? [] : [['Enabled', false]]
  for (const { key, ueName } of fields) {
    const value: number = settings[key]
    // JSON would turn NaN or infinity into null, so such values are left out and come back as the
    // default.
    if (Number.isFinite(value) && value !== defaults[key]) own.push([ueName, value])
  }
  if (own.length === 0) return ''
  return ` ${name}="${escapeAttribute(JSON.stringify(Object.fromEntries(own)))}"`
}

/**
 * Reverses passAttribute by laying the members it recognises over the defaults, so the result is
 * either a full set of settings or undefined. Settings equal to the defaults write no attribute
 * and therefore also come back as undefined.
 */
function readPass<Key extends string>(
  value: string | null | undefined,
  defaults: Settings<Key> | undefined,
  fields: readonly GroundField<Key>[],
): Settings<Key> | undefined {
  const members = parseJson(value)
  if (!defaults || !isPlainObject(members)) return undefined
  const changes: Partial<Settings<Key>> = {}
  // Just a literal false counts; "Enabled": true is no change by itself.
  if (members.Enabled === false) Object.assign(changes, { enabled: false })
  for (const { key, ueName } of fields) {
    // Number.isFinite does not convert, so a number given as text, such as "4", is skipped. A
    // value equal to the default still counts as a change here.
    if (Number.isFinite(members[ueName])) Object.assign(changes, { [key]: members[ueName] })
  }
  return Object.keys(changes).length > 0 ? { ...defaults, ...changes } : undefined
}
