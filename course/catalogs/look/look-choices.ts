/** What a course's look can be made of: the choices with their words for the studio. */

export interface LookChoice {
  /**
   * The text stored as the look's value. Courses that hold an id stop validating when it is
   * renamed or removed.
   */
  id: string
  label: string
  /**
   * Like the label, it plays no part in validation, which compares ids.
   */
  description: string
}

/** One look key and the choices it takes. */
export interface LookTable {
  /**
   * The look key exactly as stored, with its prefix where it has one. course-look.ts builds its
   * lookup from this field, so two tables with one key would leave just the later one in effect.
   */
  key: string
  label: string
  /**
   * lookChoicesFor returns the ids in this order.
   */
  choices: readonly LookChoice[]
}

/**
 * All three arguments are strings, so the compiler won't notice when they are swapped.
 */
const choice = (id: string, label: string, description: string): LookChoice => {
  return { id, label, description }
}

/**
 * These ids are valid under this key alone: 'golden' is a bunker sand but is refused as a desert
 * soil.
 */
export const bunkerSands: LookTable = {
  key: 'surfaceType:sand',
  label: 'Bunker sand',
  choices: [
    choice('whiteSilica', 'White silica', 'Bright, cool white.'),
    choice('golden', 'Golden', 'Warm yellow sand.'),
    choice('brown', 'Brown', 'Tan native sand.'),
    choice('crushedShell', 'Crushed shell', 'Off-white with a grey cast, coastal.'),
    choice('red', 'Red', 'Iron-red desert sand.'),
    choice('volcanic', 'Volcanic', 'Dark grey-black.'),
  ],
}

/**
 * A separate key from the bunker sand, so a course can set the two independently.
 */
export const desertSoils: LookTable = {
  key: 'surfaceType:desert',
  label: 'Desert soil',
  choices: [
    choice('greySilt', 'Grey silt', "Grey-brown silt: the Great Basin's sagebrush flats."),
    choice('redSand', 'Red sand', 'Red sand off red sandstone: St George, Moab, Sedona.'),
    choice('paleCaliche', 'Pale caliche', 'Pale, hard gravel: Las Vegas, Mesquite, El Paso.'),
    choice('tanGranite', 'Tan granite', 'Decomposed granite, tan grit: Scottsdale, Tucson.'),
    choice('blackCinder', 'Black cinder', 'Black volcanic cinder and lava: Kona, Flagstaff.'),
    choice('duneSand', 'Dune sand', 'Fine, warm dune sand: Dubai, Abu Dhabi.'),
  ],
}

/**
 * There is no empty choice, and isValidLookValue refuses '' for this key. A course without a rock
 * style therefore has to leave the key out.
 */
export const rockStyles: LookTable = {
  key: 'rockStyle',
  label: 'Rocks',
  choices: [
    choice(
      'greyLimestone',
      'Grey limestone',
      "A few grey stones: the Great Basin's sagebrush flats.",
    ),
    choice('redSandstone', 'Red sandstone', 'Red slabs and ledges: St George, Moab, Sedona.'),
    choice(
      'varnishedBoulders',
      'Varnished boulders',
      'Dark desert-varnished boulders: Las Vegas, Mesquite.',
    ),
    choice(
      'graniteBoulders',
      'Granite boulders',
      'Rounded granite boulder piles: Scottsdale, Tucson.',
    ),
    choice('paleLimestone', 'Pale limestone', 'Pale tan limestone: El Paso, west Texas.'),
  ],
}

/**
 * Has no description, so it doesn't fit LookTable; course-look.ts adds the ids to its lookup
 * separately.
 */
export interface TeeMarker {
  /**
   * Stored under 'teeMarker' for the course, or under 'teeMarker:' and a tee's id for one tee. The
   * second form also takes the empty text.
   */
  id: string
  label: string
  /** The game's model. */
  mesh: string
}

/**
 * The mesh can't be derived from the id: the last three names lack the '_01' ending, and so each
 * is written out.
 */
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

/**
 * The ids complete the keys 'surfaceDryness:' and 'surfaceWarmth:'. Fringe has no entry, so
 * 'surfaceDryness:fringe' is refused; the fairway label names both. The constant assertion keeps
 * the ids as literal types, from which course-look.ts derives its turf type.
 */
export const turfSurfaces = [
  { id: 'green', label: 'Greens' },
  { id: 'fairway', label: 'Fairways and fringe' },
  { id: 'tee', label: 'Tees' },
  { id: 'semi_rough', label: 'Semi rough' },
  { id: 'rough', label: 'Rough' },
  { id: 'deep_rough', label: 'Deep rough' },
] as const
