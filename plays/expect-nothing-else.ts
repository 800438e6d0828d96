/** The plays' second rule: each gesture changes what it says, and nothing else. */
import { differences, type Shown } from './shown'

const shape = '(derived )?[a-z_]+ (polygon|line|point)'
const reshaped = `${shape}: (new|gone|elsewhere|curves)`
const hole = 'hole [0-9]+: '
const marker = '(teeBox|pin|aimPoint|dropZone) on hole [0-9]+'
const lengths = 'derived lengths'
const moved = `${marker}: (new|gone|elsewhere|to)|${lengths}`
const plants = '(tree|rock): '
const areas = 'tree( area)?: '
const looks = '(the look|tree): '
const bunkers = 'the ground: |sand polygon: look'
const house = 'houses .*: house(Type|Mesh|Scheme)'
const anything = ''

/** By gesture, how the differences that it may make begin. Those without an entry reshape the map. */
const changes: Readonly<Record<string, string>> = {
  rename: `${shape}: name`,
  'change its kind': `${shape}: ([a-zA-Z]+Type|strokeWidth|outOfBoundsMode)`,
  'change a house': house,
  'build its roof': 'houses polygon: (roof|height|pitch|ridge)',
  'turn an object': 'houses point: (yaw|scale)',
  'change a building in the game': `${reshaped}|${house}`,
  'place an object in the game': `${reshaped}|houses point: (yaw|scale)`,

  'set the ground': `${bunkers}|desert polygon: plantCover`,
  'set a bunker': 'sand polygon: look',
  'give bunkers a style': bunkers,
  'set the bunkers in the game': bunkers,
  'bring ground forward': 'nothing',
  'widen a stream': 'river line: width|derived hazard',
  'change a water': `${shape}: (hazardType|shore)`,
  'change a shore': `${shape}: shore`,
  'line up the map': anything,
  'move the footprint': 'nothing',

  'type on the card': hole,
  'type the old value again': hole,
  'make it eighteen holes': hole,
  'describe the course': 'the course: ',
  'describe the club': 'the club: ',
  'choose the club': 'the club: ',
  'add a tee': `tee: new|${marker}: new|${lengths}`,
  'rename a tee': `tee: (name|colour)|${marker}: (name|new|gone)|${lengths}`,
  'remove a tee': `tee: (gone|from)|${marker}: gone|${lengths}`,
  'measure a tee': 'tee: (yards|par)',
  'rate a tee': 'tee: (colour|[a-zA-Z]+Rating)',
  'combine tees': 'tee: (isCombo|yards|par|colour|from)',

  'place a tee': `teeBox .*: new|${lengths}`,
  'place a pin': `pin .*: new|${lengths}`,
  'place an aim point': `aimPoint .*: new|${lengths}`,
  'place a drop zone': 'dropZone .*: new',
  'move a marker': moved,
  'move a marker in the game': moved,
  'remove a marker': `${marker}: (gone|to)|${lengths}`,
  'change a pin': 'pin .*: pin(Day|Position)',
  'play to a pin': `teeBox .*: to|${lengths}`,
  'order the holes': `${marker}|${lengths}`,

  plant: `${plants}new`,
  'plant in the game': 'tree: new',
  'move plants': plants,
  'move a plant in the game': plants,
  'resize plants': `${plants}(height|diameterM|crown|look)`,
  'change the species': 'tree: look',
  'copy plants': `${plants}new`,
  'remove plants': `${plants}gone`,
  'fill an area': areas,
  'fill an area in the game': areas,
  'split an area': areas,
  'merge areas': areas,
  'reshape an area': areas,
  'copy an area': areas,
  'change an area': areas,
  'delete an area': `${areas}gone`,
  'name an area': 'tree area: title',

  'change the look': looks,
  'change the look in the game': looks,
  'change the trees': looks,

  'discard the draft': anything,
  'put a version back': anything,
  'submit new surroundings': anything,
}

/** They set one value, and leave alone what was set before. */
const single = [
  'type on the card',
  'describe the course',
  'measure a tee',
  'rate a tee',
  'change a pin',
  'play to a pin',
  'name an area',
]

export function expectNothingElse(gesture: string, before: Shown, after: Shown) {
  const isMeant = new RegExp(`^(${changes[gesture] ?? reshaped})`)
  const told = differences(before, after)
  const values = single.includes(gesture) ? told.filter(text => !text.startsWith(lengths)) : []
  const others = [...told.filter(text => !isMeant.test(text)), ...values.slice(1)]
  if (others.length > 0) throw new Error(`${gesture}: ${others.slice(0, 8).join('\n')}`)
}
