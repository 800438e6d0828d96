export interface ColourScheme {
  /** Stored as the building's `scheme` and read by the game. */
  name: string
  /** Wall colour, shown as a swatch. */
  siding: string
  walls: 'lap' | 'batten' | 'stucco' | 'brick'
  roof: 'shingle' | 'metal' | 'clay' | 'ctile'
}

export const buildingColourSchemes: readonly ColourScheme[] = [
  { name: 'ModernWhite', siding: '#DAD6CC', walls: 'lap', roof: 'shingle' },
  { name: 'CoastalGrey', siding: '#BFC4C6', walls: 'lap', roof: 'shingle' },
  { name: 'FarmhouseWhite', siding: '#DDD9D0', walls: 'batten', roof: 'metal' },
  { name: 'Greige', siding: '#B9AE9C', walls: 'lap', roof: 'shingle' },
  { name: 'Taupe', siding: '#9E8E7A', walls: 'lap', roof: 'shingle' },
  { name: 'Slate', siding: '#7A8187', walls: 'lap', roof: 'shingle' },
  { name: 'CharcoalBatten', siding: '#45484B', walls: 'batten', roof: 'metal' },
  { name: 'Sage', siding: '#98A38C', walls: 'lap', roof: 'shingle' },
  { name: 'Navy', siding: '#2F3E55', walls: 'lap', roof: 'shingle' },
  { name: 'PrairieStucco', siding: '#BFB29C', walls: 'stucco', roof: 'shingle' },
  { name: 'ContemporaryWhite', siding: '#DCD9D2', walls: 'stucco', roof: 'shingle' },
  { name: 'Chestnut', siding: '#8C6A52', walls: 'lap', roof: 'shingle' },
  { name: 'Pewter', siding: '#8E8E8A', walls: 'stucco', roof: 'metal' },
  { name: 'Cream', siding: '#D8D0BB', walls: 'lap', roof: 'shingle' },
  { name: 'BlueGrey', siding: '#8FA0AA', walls: 'lap', roof: 'shingle' },
  { name: 'Olive', siding: '#7F8270', walls: 'batten', roof: 'shingle' },
  { name: 'RedBrick', siding: '#8B4A3A', walls: 'brick', roof: 'shingle' },
  { name: 'BrownBrick', siding: '#6E4B3A', walls: 'brick', roof: 'shingle' },
  { name: 'BuffBrick', siding: '#B39B7A', walls: 'brick', roof: 'shingle' },
  { name: 'PaintedBrick', siding: '#E4E1DA', walls: 'brick', roof: 'metal' },
  { name: 'RoseBrick', siding: '#9A6A5A', walls: 'brick', roof: 'shingle' },
  { name: 'Adobe', siding: '#C49A6C', walls: 'stucco', roof: 'clay' },
  { name: 'SandStucco', siding: '#D9C7A6', walls: 'stucco', roof: 'clay' },
  { name: 'MissionWhite', siding: '#EDEAE2', walls: 'stucco', roof: 'clay' },
  { name: 'Terracotta', siding: '#C98E6A', walls: 'stucco', roof: 'clay' },
  { name: 'DesertTan', siding: '#C2A987', walls: 'stucco', roof: 'ctile' },
  { name: 'SageStucco', siding: '#A8A98F', walls: 'stucco', roof: 'ctile' },
  { name: 'Mocha', siding: '#9C8068', walls: 'stucco', roof: 'ctile' },
  { name: 'PaleYellow', siding: '#E8DDB0', walls: 'stucco', roof: 'ctile' },
  { name: 'Coral', siding: '#E0A890', walls: 'stucco', roof: 'ctile' },
  { name: 'SeaGlass', siding: '#B9D3C7', walls: 'stucco', roof: 'metal' },
  { name: 'PowderBlue', siding: '#B8CAD6', walls: 'stucco', roof: 'ctile' },
  { name: 'FloridaWhite', siding: '#EEEDE7', walls: 'stucco', roof: 'clay' },
  { name: 'CedarBrown', siding: '#6B4A32', walls: 'batten', roof: 'metal' },
  { name: 'ForestGreen', siding: '#4A5A48', walls: 'lap', roof: 'shingle' },
  { name: 'Bark', siding: '#5A4E44', walls: 'batten', roof: 'metal' },
  { name: 'StoneGrey', siding: '#8A8A84', walls: 'lap', roof: 'metal' },
  { name: 'Butter', siding: '#E3D6A8', walls: 'lap', roof: 'shingle' },
  { name: 'BarnRed', siding: '#7A2E2A', walls: 'batten', roof: 'metal' },
  { name: 'HarborBlue', siding: '#5E7A8E', walls: 'lap', roof: 'shingle' },
  { name: 'Driftwood', siding: '#A7A49C', walls: 'lap', roof: 'shingle' },
]

/** House models are grouped in this order. */
export const houseStyles = [
  'traditional',
  'farmhouse',
  'prairie',
  'contemporary',
  'cape',
  'sunbelt',
  'pueblo',
  'craftsman',
] as const

export type HouseStyle = (typeof houseStyles)[number]

const namesOf = (schemes: readonly ColourScheme[]) => schemes.map(({ name }) => name)
const everyScheme = namesOf(buildingColourSchemes)
const stucco = namesOf(buildingColourSchemes.filter(({ walls }) => walls === 'stucco'))
const withoutStucco = namesOf(buildingColourSchemes.filter(({ walls }) => walls !== 'stucco'))

/** The schemes a house of each style may wear, in catalogue order. */
export const houseStyleSchemes: Readonly<Record<HouseStyle, readonly string[]>> = {
  traditional: everyScheme,
  farmhouse: withoutStucco,
  prairie: everyScheme,
  contemporary: everyScheme,
  cape: withoutStucco,
  sunbelt: everyScheme,
  pueblo: stucco,
  craftsman: everyScheme,
}

/** `ModernWhite` is shown as "Modern White". */
export const schemeLabel = (name: string) => name.replace(/([a-z])([A-Z])/g, '$1 $2')
