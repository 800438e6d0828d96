/** The steps by which the studio leads a player through a course. */
import { type LayerKind, layerKindById } from '../../catalogs/surfaces/layer-kinds'

export type GuideStep = {
  /** Part of the studio's addresses and of stored progress. */
  id: string
  label: string
  instruction: string
  /** The kinds of shapes that the step's map edits, the main one first. */
  layers?: readonly string[]
}

export const guideSteps: readonly GuideStep[] = [
  {
    id: 'club',
    label: 'Club',
    instruction: "Set the club's name, town and address, and the details of each of its courses.",
  },
  {
    id: 'terrain',
    label: 'Terrain',
    instruction:
      "Place the course's footprint round every hole, then build its terrain from the best survey.",
  },
  {
    id: 'align',
    label: 'Align imagery',
    instruction:
      'Unlock a picture, the OpenStreetMap shapes or the canopy trees, then drag it into place.',
  },
  {
    id: 'scorecard',
    label: 'Scorecard',
    instruction: 'Give every hole its par and stroke index, for men and for women.',
  },
  {
    id: 'teeCard',
    label: 'Tees & yardages',
    instruction:
      'List every set of tees: its name, its colour, its ratings, and its yardage on every hole.',
  },
  {
    id: 'golf',
    label: 'Golf',
    instruction:
      'Shape the greens, fairways, bunkers, rough, water and out of bounds. Pick one to draw.',
    layers: [
      'greens',
      'fringes',
      'tees',
      'fairways',
      'semiRough',
      'bunkers',
      'rough',
      'native',
      'treeGround',
      'water',
      'boundary',
    ],
  },
  {
    id: 'landcover',
    label: 'Land cover',
    instruction: 'Shape the beaches, dunes, rock, dirt and gravel on and around the course.',
    layers: ['landcover'],
  },
  {
    id: 'trees',
    label: 'Trees & rocks',
    instruction: "Place, move and retype the course's trees and rocks, or fill an area with trees.",
    layers: ['trees'],
  },
  {
    id: 'houses',
    label: 'Buildings & fences',
    instruction: 'Check the clubhouse, the houses along the holes and their fences.',
    layers: ['houses', 'fences'],
  },
  {
    id: 'roads',
    label: 'Roads & paths',
    instruction:
      'Draw the cart paths, and check the roads, bridges and car parks around the course.',
    layers: ['roads'],
  },
  {
    id: 'layout',
    label: 'Hole layout',
    instruction: "Place each hole's tees, aim point and the four pins.",
  },
  {
    id: 'look',
    label: 'Style',
    instruction: "Set how dry and how warm each surface's grass is.",
  },
]

/** Further steps of a course that its player built in the editor project. */
export const ue5CourseSteps: readonly GuideStep[] = [
  {
    id: 'details',
    label: 'Details',
    instruction: "Check the course's name, where it is, and how many holes it has.",
  },
  {
    id: 'holes',
    label: 'Holes',
    instruction: "Fill in each hole's card: par, stroke index and the yardage from every tee.",
  },
  {
    id: 'unrealImport',
    label: 'Convert',
    instruction: "Convert your build to a runtime course, built in the game's course editor.",
  },
  {
    id: 'unrealEdit',
    label: 'Edit in UE5',
    instruction:
      'Customize the course with the Plotwright toolbar, save the level, then export it.',
  },
  {
    id: 'unrealExport',
    label: 'Export',
    instruction: 'Cook the course into a package the game can load.',
  },
  {
    id: 'unrealPublish',
    label: 'Publish',
    instruction: 'Publish the package as a pak, for you to play or for everybody.',
  },
]

/** Step ids that links and stored progress still name, and what each is called now. */
export const legacyStepIds: ReadonlyMap<string, string> = new Map([
  ['course', 'club'],
  ['nines', 'club'],
  ['osm', 'club'],
  ['all', 'golf'],
  ['water', 'golf'],
  ['boundary', 'golf'],
  ['greens', 'golf'],
  ['collars', 'golf'],
  ['tees', 'golf'],
  ['fairways', 'golf'],
  ['semiRough', 'golf'],
  ['bunkers', 'golf'],
  ['rough', 'golf'],
  ['native', 'golf'],
  ['finish', 'look'],
  ['surroundings', 'roads'],
  ['footprint', 'terrain'],
])

export const userBuiltSteps = ['unrealImport', 'unrealExport', 'unrealPublish'] as const

const steps = new Map([...ue5CourseSteps, ...guideSteps].map(step => [step.id, step]))

export const stepById = (id: string): GuideStep | undefined => steps.get(id)

const knownStep = (id: string) => steps.get(id) as GuideStep

/** Its work is done on the course's map. The hole layout has a map of its own. */
export const worksOnMap = ({ id, layers }: GuideStep) => layers !== undefined || id === 'align'

export const stepLayerKinds = ({ layers = [] }: GuideStep): LayerKind[] =>
  layers.flatMap(id => layerKindById(id) ?? [])

export function courseSteps({
  isPracticeFacility,
  isUserBuilt,
}: {
  isPracticeFacility: boolean
  isUserBuilt: boolean
}): GuideStep[] {
  const steps = isPracticeFacility
    ? guideSteps
        .filter(({ id }) => id !== 'scorecard' && id !== 'teeCard')
        .map(step => (step.id === 'layout' ? { ...step, ...practiceLayout } : step))
    : guideSteps
  return isUserBuilt ? [...steps, ...userBuiltSteps.map(knownStep)] : [...steps]
}

const practiceLayout = {
  label: 'Tees and targets',
  instruction:
    'Place the hitting spots, a pin on each target green, and pick the target each spot plays to.',
}

/** The steps by which a course or a practice facility is added to the directory. */
export function addCourseSteps(practice: boolean, facilityWithParent: boolean): GuideStep[] {
  const kind = practice ? 'facility' : 'course'
  const steps: GuideStep[] = [
    practice
      ? {
          id: 'find',
          label: 'Find your facility',
          instruction:
            "Type the facility's name and town, and pick its course. Listed already? Choose This is it.",
        }
      : {
          id: 'find',
          label: 'Find your course',
          instruction:
            "Type the course's name and town. Choose This is it if it's listed, or None of these.",
        },
    facilityWithParent
      ? {
          ...knownStep('club'),
          label: 'Facility',
          instruction: 'Give the practice facility its name.',
        }
      : {
          ...knownStep('club'),
          instruction: practice
            ? 'Name the facility and its club, and pick its town. Its address if you know it.'
            : 'Name the course and its club, and pick its town. The rest if you know it.',
        },
    {
      ...knownStep('terrain'),
      instruction: `Tap the ${kind}'s middle and size its square round it.`,
    },
  ]
  if (!practice) {
    steps.push(
      {
        ...knownStep('scorecard'),
        instruction: 'Give every hole its par and stroke index, from hole 1 to the last.',
      },
      {
        ...knownStep('teeCard'),
        instruction: 'Add each set of tees: its name, colour and yardage on every hole.',
      },
    )
  }
  const last = steps.pop() as GuideStep
  const closing = `Then choose Add this ${practice ? 'practice facility' : 'course'}.`
  return [...steps, { ...last, instruction: `${last.instruction} ${closing}` }]
}
