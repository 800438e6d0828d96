/**
 * How a bunker or a body of water is cut into the terrain: the lip at its rim, the
 * bank below it, the floor, and the dirt and grass painted on the cut.
 */

import { capitalise } from '../../basics/word-forms'

/**
 * The group is needed to tell fields apart, since their labels repeat across groups.
 */
export type DigGroup = 'Lip' | 'Bank' | 'Floor' | 'Face' | 'Noise' | 'Material'

/** A number that shapes the ground, as players set it. */
export interface GroundField<Key extends string = string> {
  key: Key
  /** The game's name of the field. */
  ueName: string
  /**
   * Not unique: "Width (cm)" names both the lip's and the bank's width, and "Depth (cm)" both the
   * bank's and the floor's. Show it with its group, and use `key` to identify a field.
   */
  label: string
  help: string
  min: number
  /**
   * Left out where the field has no upper limit, as with most lengths in centimetres; fractions
   * and angles have one.
   */
  max?: number
  /**
   * The step is for setting values and does not bind the defaults: open water drops 8.4 cm at the
   * lip on a step of 0.5. Rounding that to 8.5 would make it differ from the default, and the
   * attribute would then carry it. With a range of 0 to 1 and a step of 1, as in `lipOnlyTerrain`,
   * the number works as a switch.
   */
  step: number
}

/**
 * The table below is checked against this shape without `ueName`, which is derived from the key
 * afterwards and so cannot drift from it.
 */
interface DigProfileRow extends GroundField {
  group: DigGroup
  /** The value where the dig kind has none of its own. */
  base: number
}

/** Saved attributes list the fields in this order. */
const fields = [
  {
    key: 'lipWidthCm',
    label: 'Width (cm)',
    group: 'Lip',
    min: 0,
    step: 0.5,
    base: 2.5,
    help: 'Width of the rolled lip, inward from the edge.',
  },
  {
    key: 'lipDropCm',
    label: 'Drop (cm)',
    group: 'Lip',
    min: 0,
    step: 0.5,
    base: 5,
    help: 'How far the surface drops across the lip. The drop over the width is what makes a lip read as a roll rather than a slope.',
  },
  {
    key: 'lipRoundness',
    label: 'Roundness',
    group: 'Lip',
    min: 0,
    max: 1,
    step: 0.05,
    base: 1,
    help: 'Roundness of the whole dig, not just the lip. 0 = straight ramps between the key depths, meeting at a corner; 1 = one curve rolled through them.',
  },
  {
    key: 'revetLayerCm',
    label: 'Revetted sods (cm)',
    group: 'Lip',
    min: 0,
    step: 1,
    base: 0,
    help: "A wall of stacked sods, each this tall, in place of a one-piece lip: a links pot's face. 0 = no revetment.",
  },
  {
    key: 'bankWidthCm',
    label: 'Width (cm)',
    group: 'Bank',
    min: 0,
    step: 1,
    base: 22.5,
    help: 'Width of the bank, inward from the lip.',
  },
  {
    key: 'bankDepthCm',
    label: 'Depth (cm)',
    group: 'Bank',
    min: 0,
    step: 1,
    base: 10,
    help: 'Depth below the rim at the foot of the bank.',
  },
  {
    key: 'floorRunCm',
    label: 'Run (cm)',
    group: 'Floor',
    min: 0,
    step: 5,
    base: 0,
    help: 'Distance from the foot of the bank to full depth. Zero = a flat floor at the bank depth.',
  },
  {
    key: 'floorDepthCm',
    label: 'Depth (cm)',
    group: 'Floor',
    min: 0,
    step: 1,
    base: 10,
    help: 'Depth below the rim at and beyond the end of the floor run — the deepest the dig goes.',
  },
  {
    key: 'belowRim',
    label: 'Below the rim',
    group: 'Floor',
    min: 0,
    max: 1,
    step: 0.05,
    base: 0,
    help: '0 = every depth is dug below the ground as it stands. 1 = dug down to that depth below the rim, and ground already that deep is left: a bunker the terrain already holds keeps its real hollow and takes only its lip.',
  },
  {
    key: 'lipOnlyTerrain',
    label: 'Lip only (LiDAR)',
    group: 'Floor',
    min: 0,
    max: 1,
    step: 1,
    base: 0,
    help: "1 = the ground here holds the bunker's real hollow (LiDAR): only its lip is cut, its inside is left as surveyed. A course on LiDAR terrain does this for every bunker.",
  },
  {
    key: 'extraDepthCm',
    label: 'Extra depth (cm)',
    group: 'Floor',
    min: -100,
    max: 200,
    step: 5,
    base: 0,
    help: "Moves the whole sand floor down (positive) or up from the bunker as it stands: the surveyed hollow on LiDAR, else the dig. Eases in from the lip's foot; the rim and lip stay, and a raised floor never rises above the lip's foot.",
  },
  {
    key: 'faceBearingDeg',
    label: 'Bearing (°)',
    group: 'Face',
    min: -360,
    max: 360,
    step: 1,
    base: 0,
    help: 'Which way the face looks (toward the green), canvas degrees clockwise from east. Only read when a shaping field below is set.',
  },
  {
    key: 'faceDeepen',
    label: 'Face deepen',
    group: 'Face',
    min: 0,
    max: 3,
    step: 0.05,
    base: 0,
    help: "Extra depth under the face, as a fraction of the profile's depths.",
  },
  {
    key: 'entryShallow',
    label: 'Entry shallow',
    group: 'Face',
    min: 0,
    max: 0.9,
    step: 0.05,
    base: 0,
    help: "Depth taken off the entry side (the back), as a fraction of the profile's depths.",
  },
  {
    key: 'entryStretch',
    label: 'Entry run',
    group: 'Face',
    min: 0,
    max: 8,
    step: 0.1,
    base: 0,
    help: "Extra run on the entry side's slope, as a multiple of the lip and bank widths: a walk-in ramp instead of a wall.",
  },
  {
    key: 'floorBowlCm',
    label: 'Floor bowl (cm)',
    group: 'Face',
    min: 0,
    step: 1,
    base: 0,
    help: 'Dish in the floor at its middle, easing to nothing where the floor begins.',
  },
  {
    key: 'edgeNoise',
    label: 'Edge raggedness',
    group: 'Noise',
    min: 0,
    max: 0.9,
    step: 0.05,
    base: 0.5,
    help: "Raggedness of the dirt band's inner edge, as a fraction of its width. 0 = a clean line.",
  },
  {
    key: 'surfaceNoiseCm',
    label: 'Surface (cm)',
    group: 'Noise',
    min: 0,
    step: 0.5,
    base: 3,
    help: 'Height of the undulation across the dug face.',
  },
  {
    key: 'noiseScaleCm',
    label: 'Wavelength (cm)',
    group: 'Noise',
    min: 10,
    step: 10,
    base: 120,
    help: 'Wavelength of that undulation — how far apart the bumps are.',
  },
  {
    key: 'lipMaterialWidthCm',
    label: 'Dirt band (cm)',
    group: 'Material',
    min: 0,
    step: 1,
    base: 12,
    help: 'Width of the exposed-dirt band at the rim. Its own knob, independent of the geometric lip width.',
  },
  {
    key: 'lipSolidFraction',
    label: 'Dirt solid',
    group: 'Material',
    min: 0,
    max: 0.95,
    step: 0.05,
    base: 0.55,
    help: 'Fraction of the dirt band that is solid dirt before it feathers into grass.',
  },
  {
    key: 'grassBlendWidthCm',
    label: 'Grass feather (cm)',
    group: 'Material',
    min: 0,
    step: 1,
    base: 6,
    help: 'Width of the grass feather that dissolves the seam. Deliberately narrow: it hides the edge, it does not grow grass into the dig.',
  },
  {
    key: 'dirtSlopeStartDeg',
    label: 'Dirt from (°)',
    group: 'Material',
    min: 0,
    max: 89,
    step: 1,
    base: 15,
    help: 'Cut angle at which dirt starts showing through the grass. Dirt follows how steep the face is, not how far in it sits.',
  },
  {
    key: 'dirtSlopeFullDeg',
    label: 'Dirt full at (°)',
    group: 'Material',
    min: 0,
    max: 89,
    step: 1,
    base: 30,
    help: 'Cut angle at which the face is fully dirt.',
  },
  {
    key: 'grassSolidFraction',
    label: 'Grass solid',
    group: 'Material',
    min: 0,
    max: 0.95,
    step: 0.05,
    base: 0.5,
    help: 'Fraction of the turf band that holds solid grass before its falloff, so it is not half sand across its width.',
  },
] as const satisfies readonly Omit<DigProfileRow, 'ueName'>[]

/**
 * Taken from the table itself, so a new row extends the type, the field list and the base profile
 * together. This needs the table's `as const satisfies`: a plain type annotation would widen the
 * keys to string.
 */
export type DigProfileKey = (typeof fields)[number]['key']
/**
 * Every key is required and every value is a number, switches included. Sets with only some of the
 * fields are typed as Partial or Pick and have to be spread over a full profile.
 */
export type DigProfile = Record<DigProfileKey, number>
/**
 * The intersection narrows `key` from any string to the profile's own keys, so that `profile[key]`
 * type-checks in loops over the fields.
 */
export type DigProfileField = DigProfileRow & { key: DigProfileKey }

/**
 * Turns `lipWidthCm` into "LipWidthCm" and keeps the table's order. Saved attributes hold these
 * names, so renaming a key also renames its member: the reader no longer finds the old one and
 * falls back to the default.
 */
export const digProfileFields: readonly DigProfileField[] = fields.map(field => {
  return { ...field, ueName: capitalise(field.key) }
})

export const digGroupHelp: Readonly<Record<DigGroup, string>> = {
  Lip: 'The rolled shoulder at the rim, where the surface first turns down.',
  Bank: 'The face below the lip, falling away to the bank depth.',
  Floor:
    'From the foot of the bank out to full depth. A run of zero is a flat floor at the bank depth.',
  Face: 'A bunker shaped by where it is played to: deeper under the face toward the green, a long shallow walk-in at the back, a dished floor. All zero is the plain dig.',
  Noise: 'Randomness across the dig: a ragged dirt edge and undulation over the dug face.',
  Material: 'The dirt and grass paint bands on the cut face. Look only, no effect on depth.',
}

/**
 * A new kind must get a label and a default profile, which the Records below enforce.
 * `surfaceKinds` is a Map, so the compiler does not notice when no surface leads to the new kind.
 */
export type DigKind = 'bunker' | 'lake' | 'river' | 'ocean'

export const digKindLabels: Readonly<Record<DigKind, string>> = {
  bunker: 'Bunker',
  lake: 'Lake',
  river: 'River',
  ocean: 'Ocean',
}

/**
 * Only sand has a kind of another name; the three waters map to themselves. A surface that is
 * missing here has no dig.
 */
const surfaceKinds: ReadonlyMap<string, DigKind> = new Map([
  ['sand', 'bunker'],
  ['lake', 'lake'],
  ['river', 'river'],
  ['ocean', 'ocean'],
])

/**
 * Undefined means that the surface is not dug. The attribute's writer then gives empty text and
 * its reader gives undefined, as for a fairway.
 */
export const digKindOf = (surface: string): DigKind | undefined => surfaceKinds.get(surface)

/**
 * The cast is needed because `Object.fromEntries` forgets which keys it was given; it holds since
 * each key of the type comes from a row of this table.
 */
const base = Object.fromEntries(fields.map(field => [field.key, field.base])) as DigProfile

/**
 * Shared by lake and ocean. Widths add up inward from the edge: the lip drops 8.4 cm over the
 * first 15 cm, the bank reaches 50 cm deep at 15 + 35 = 50 cm, and the floor run ends 198.75 cm
 * deep at 50 + 450 = 500 cm.
 */
const openWater = {
  lipWidthCm: 15,
  lipDropCm: 8.4,
  bankWidthCm: 35,
  bankDepthCm: 50,
  floorRunCm: 450,
  floorDepthCm: 198.75,
}

/**
 * Each kind spreads `base` first so that its own values win; the other order would undo them. A
 * bunker is 12 cm deep at 12 + 35 = 47 cm from its edge and flat from there, a river 100 cm deep
 * at 15 + 15 = 30 cm. Attributes store only what differs from these numbers, and reading fills the
 * rest from here, so changing a default also changes shapes that were saved without that field.
 */
export const digProfileDefaults: Readonly<Record<'base' | DigKind, Readonly<DigProfile>>> = {
  base,
  bunker: {
    ...base,
    lipWidthCm: 12,
    lipDropCm: 7,
    bankWidthCm: 35,
    bankDepthCm: 12,
    floorRunCm: 0,
    floorDepthCm: 12,
  },
  lake: { ...base, ...openWater },
  river: {
    ...base,
    lipWidthCm: 15,
    lipDropCm: 8.4,
    bankWidthCm: 15,
    bankDepthCm: 100,
    floorRunCm: 0,
    floorDepthCm: 100,
  },
  ocean: { ...base, ...openWater },
}
