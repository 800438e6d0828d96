/**
 * How pin flags and flagsticks look. A course's look keeps each field as a text
 * under "pinFlag:" and the field's name.
 */
export const PinFlagColorMode = {
  /** Front, middle and back pins have colours of their own. */
  PinPosition: 'pinPosition',
  Single: 'single',
} as const
export type PinFlagColorMode = (typeof PinFlagColorMode)[keyof typeof PinFlagColorMode]

export const PinFlagPattern = {
  Solid: 'solid',
  Checkerboard: 'checkerboard',
  HorizontalStripes: 'horizontalStripes',
  VerticalStripes: 'verticalStripes',
  DiagonalStripes: 'diagonalStripes',
  Border: 'border',
} as const
export type PinFlagPattern = (typeof PinFlagPattern)[keyof typeof PinFlagPattern]

export const PinStickPattern = { Solid: 'solid', Bands: 'bands', Spiral: 'spiral' } as const
export type PinStickPattern = (typeof PinStickPattern)[keyof typeof PinStickPattern]

export interface PinFlagLook {
  colorMode: PinFlagColorMode
  frontColor: string
  middleColor: string
  backColor: string
  /** Every flag's colour in single mode. */
  flagColor: string
  pattern: PinFlagPattern
  patternColor: string
  /** Checks or stripes down the flag. */
  patternScale: number
  /** The logo's height as a share of the flag's. */
  logoSize: number
  stickPattern: PinStickPattern
  stickColor: string
  stickColor2: string
  /** Bands up the flagstick. */
  stickStripes: number
  /** The top of the cup is sprayed white. */
  paintedCupRim: boolean
}

export type PinFlagField = keyof PinFlagLook

export const defaultPinFlagLook: Readonly<PinFlagLook> = {
  colorMode: PinFlagColorMode.PinPosition,
  frontColor: '#e0261f',
  middleColor: '#f2f2ee',
  backColor: '#1f3fb0',
  flagColor: '#e0261f',
  pattern: PinFlagPattern.Solid,
  patternColor: '#111111',
  patternScale: 4,
  logoSize: 0.6,
  stickPattern: PinStickPattern.Solid,
  stickColor: '#e6c21a',
  stickColor2: '#f2f2ee',
  stickStripes: 8,
  paintedCupRim: false,
}

const fields = Object.keys(defaultPinFlagLook) as PinFlagField[]

export const pinFlagRanges = {
  patternScale: { min: 1, max: 16 },
  logoSize: { min: 0.1, max: 1 },
  stickStripes: { min: 1, max: 24 },
} as const satisfies Partial<Record<PinFlagField, { min: number; max: number }>>

/** What the fields' fixed values are called. */
export const pinFlagLabels = {
  colorMode: {
    pinPosition: 'By pin position (front, middle, back)',
    single: 'One colour',
  } satisfies Record<PinFlagColorMode, string>,
  pattern: {
    solid: 'Plain',
    checkerboard: 'Checkered',
    horizontalStripes: 'Horizontal stripes',
    verticalStripes: 'Vertical stripes',
    diagonalStripes: 'Diagonal stripes',
    border: 'Border',
  } satisfies Record<PinFlagPattern, string>,
  stickPattern: {
    solid: 'One colour',
    bands: 'Bands',
    spiral: 'Spiral (candy cane)',
  } satisfies Record<PinStickPattern, string>,
}

export interface PinFlagPreset {
  id: string
  label: string
  look: Readonly<PinFlagLook>
}

const preset = (id: string, label: string, changes: Partial<PinFlagLook>): PinFlagPreset => ({
  id,
  label,
  look: { ...defaultPinFlagLook, ...changes },
})

export const pinFlagPresets: readonly PinFlagPreset[] = [
  preset('classic', 'Classic (red / white / blue by pin position)', {}),
  preset('tournament', 'Tournament (yellow, white stick)', {
    colorMode: 'single',
    flagColor: '#f2c200',
    stickColor: '#f2f2ee',
    paintedCupRim: true,
  }),
  preset('checkered', 'Checkered (black and white)', {
    colorMode: 'single',
    flagColor: '#f2f2ee',
    pattern: 'checkerboard',
    patternColor: '#111111',
    patternScale: 4,
    stickColor: '#f2f2ee',
  }),
  preset('candyCane', 'Candy cane (red flag, spiral stick)', {
    colorMode: 'single',
    flagColor: '#e0261f',
    stickPattern: 'spiral',
    stickColor: '#f2f2ee',
    stickColor2: '#111111',
  }),
  preset('allYellow', 'All yellow', {
    colorMode: 'single',
    flagColor: '#f2c200',
    stickColor: '#f2c200',
  }),
]

const keyStart = 'pinFlag:'

export const pinFlagKey = (field: PinFlagField) => `${keyStart}${field}`

/** The field of a "pinFlag:" key; the logo is no field. */
export function pinFlagKeyField(key: string): PinFlagField | null {
  if (!key.startsWith(keyStart)) return null
  return fields.find(field => field === key.slice(keyStart.length)) ?? null
}

/** The texts that a field with fixed values takes; empty for colours and numbers. */
export function pinFlagChoices(field: PinFlagField): readonly string[] {
  switch (field) {
    case 'colorMode':
      return Object.values(PinFlagColorMode)
    case 'pattern':
      return Object.values(PinFlagPattern)
    case 'stickPattern':
      return Object.values(PinStickPattern)
    case 'paintedCupRim':
      return ['true', 'false']
    default:
      return []
  }
}

export function isValidPinFlagValue(field: PinFlagField, value: string): boolean {
  switch (field) {
    case 'patternScale':
    case 'logoSize':
    case 'stickStripes': {
      const { min, max } = pinFlagRanges[field]
      const number = /^\d+(\.\d+)?$/.test(value) ? Number(value) : Number.NaN
      const fits = field === 'logoSize' || Number.isInteger(number)
      return fits && number >= min && number <= max
    }
    case 'colorMode':
    case 'pattern':
    case 'stickPattern':
    case 'paintedCupRim':
      return pinFlagChoices(field).includes(value)
    default:
      return /^#[0-9a-f]{6}$/i.test(value)
  }
}

/** All the look's keys with their texts, as choosing a preset sets them. */
export function pinFlagLookKeys(look: Readonly<PinFlagLook>): Record<string, string> {
  return Object.fromEntries(fields.map(field => [keyStart + field, String(look[field])]))
}

/** The first preset that a course's look matches, else "custom". */
export function pinFlagPresetOf(courseStyle: Readonly<Record<string, string>>): string {
  const matches = (look: Readonly<PinFlagLook>) =>
    fields.every(field => {
      const value = courseStyle[keyStart + field] ?? String(defaultPinFlagLook[field])
      const wanted = look[field]
      if (typeof wanted === 'number') return Number(value) === wanted
      return value.toLowerCase() === String(wanted).toLowerCase()
    })
  return pinFlagPresets.find(({ look }) => matches(look))?.id ?? 'custom'
}

export const pinLogoLimits = { maxBytes: 2 * 1024 * 1024, maxPixels: 1024 } as const

const assetRef = /^asset:([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})$/
const storedLogo = /^[0-9a-f-]{36}\/pin-logos\/[0-9a-f-]{36}\.png$/

export function assetRefOf(assetId: string): string {
  return `asset:${assetId.toLowerCase()}`
}

export function assetIdOf(value: string): string | null {
  return assetRef.exec(value)?.[1] ?? null
}

/** No logo, a picture asset or a stored logo's path. */
export function isPinLogoValue(value: string): boolean {
  return value === '' || assetRef.test(value) || storedLogo.test(value)
}
