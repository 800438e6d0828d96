/** What a course's look can be made of: the choices with their words for the studio. */

export interface LookChoice {
  id: string
  label: string
  description: string
}

/** One look key and the choices it takes. */
export interface LookTable {
  key: string
  label: string
  choices: readonly LookChoice[]
}

export const bunkerSands: LookTable = {
  key: 'surfaceType:sand',
  label: 'Bunker sand',
  choices: [
    { id: 'whiteSilica', label: 'White silica', description: 'Bright, cool white.' },
    { id: 'golden', label: 'Golden', description: 'Warm yellow sand.' },
    { id: 'brown', label: 'Brown', description: 'Tan native sand.' },
    {
      id: 'crushedShell',
      label: 'Crushed shell',
      description: 'Off-white with a grey cast, coastal.',
    },
    { id: 'red', label: 'Red', description: 'Iron-red desert sand.' },
    { id: 'volcanic', label: 'Volcanic', description: 'Dark grey-black.' },
  ],
}

export const desertSoils: LookTable = {
  key: 'surfaceType:desert',
  label: 'Desert soil',
  choices: [
    {
      id: 'greySilt',
      label: 'Grey silt',
      description: "Grey-brown silt: the Great Basin's sagebrush flats.",
    },
    {
      id: 'redSand',
      label: 'Red sand',
      description: 'Red sand off red sandstone: St George, Moab, Sedona.',
    },
    {
      id: 'paleCaliche',
      label: 'Pale caliche',
      description: 'Pale, hard gravel: Las Vegas, Mesquite, El Paso.',
    },
    {
      id: 'tanGranite',
      label: 'Tan granite',
      description: 'Decomposed granite, tan grit: Scottsdale, Tucson.',
    },
    {
      id: 'blackCinder',
      label: 'Black cinder',
      description: 'Black volcanic cinder and lava: Kona, Flagstaff.',
    },
    { id: 'duneSand', label: 'Dune sand', description: 'Fine, warm dune sand: Dubai, Abu Dhabi.' },
  ],
}

export const rockStyles: LookTable = {
  key: 'rockStyle',
  label: 'Rocks',
  choices: [
    {
      id: 'greyLimestone',
      label: 'Grey limestone',
      description: "A few grey stones: the Great Basin's sagebrush flats.",
    },
    {
      id: 'redSandstone',
      label: 'Red sandstone',
      description: 'Red slabs and ledges: St George, Moab, Sedona.',
    },
    {
      id: 'varnishedBoulders',
      label: 'Varnished boulders',
      description: 'Dark desert-varnished boulders: Las Vegas, Mesquite.',
    },
    {
      id: 'graniteBoulders',
      label: 'Granite boulders',
      description: 'Rounded granite boulder piles: Scottsdale, Tucson.',
    },
    {
      id: 'paleLimestone',
      label: 'Pale limestone',
      description: 'Pale tan limestone: El Paso, west Texas.',
    },
  ],
}

export interface TeeMarker {
  id: string
  label: string
  /** The game's model. */
  mesh: string
}

export const teeMarkers: readonly TeeMarker[] = [
  { id: 'log', label: 'Log', mesh: 'SM_TeeMarker_Log_01' },
  { id: 'stump', label: 'Stump', mesh: 'SM_TeeMarker_Stump_01' },
  { id: 'block', label: 'Block', mesh: 'SM_TeeMarker_Block_01' },
  { id: 'ball', label: 'Ball', mesh: 'SM_TeeMarker_Ball_01' },
  { id: 'plaque', label: 'Plaque', mesh: 'SM_TeeMarker_Plaque_01' },
  { id: 'pine', label: 'Pine cone', mesh: 'SM_TeeMarker_Pine' },
  { id: 'cylinder', label: 'Cylinder', mesh: 'SM_TeeMarker_Cylinder' },
  { id: 'sphere', label: 'Sphere', mesh: 'SM_TeeMarker_Sphere' },
]

/** The surfaces that can borrow another look. */
export const lookSurfaces = [
  'tee',
  'fairway',
  'fringe',
  'green',
  'semi_rough',
  'rough',
  'deep_rough',
  'desert',
  'sand',
  'beach',
  'dune',
  'pine_straw',
  'dirt',
  'gravel',
  'grass',
  'park',
  'meadow',
  'heath',
  'scrub',
  'landcover',
] as const

/** The looks they can borrow. */
export const lookSurfaceChoices = [
  'tee',
  'fairway',
  'green',
  'semi_rough',
  'rough',
  'deep_rough',
  'desert',
  'sand',
  'beach',
  'pine_straw',
  'dirt',
  'concrete',
  'rocks',
] as const

export const turfSurfaces = [
  { id: 'green', label: 'Greens' },
  { id: 'fairway', label: 'Fairways and fringe' },
  { id: 'tee', label: 'Tees' },
  { id: 'semi_rough', label: 'Semi rough' },
  { id: 'rough', label: 'Rough' },
  { id: 'deep_rough', label: 'Deep rough' },
] as const
