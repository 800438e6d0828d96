/** The plays' second rule: each gesture does what it says, and nothing else. */
import type { Outcome } from './gesture'
import { ownThings } from './joined'
import { differences, isNear, placeless, type Shown, saysSomething, type Thing } from './shown'

const shape = '(derived )?[a-z_]+ (polygon|line|point)'
/** A house that is turned takes its roof along, and an object faces another way. */
const reshaped = `${shape}: (new|gone|elsewhere|curves|ridge|yaw)`
const marker = '(teeBox|pin|aimPoint|dropZone) on hole [0-9]+'
const lengths = 'derived lengths'
const species = 'tree: look'
const bunkers = 'sand polygon: look'
const house = 'houses .*: house(Type|Mesh|Scheme)'

/**
 * By gesture, how the differences begin that follow from its outcome. Without an entry, nothing follows, or the map is
 * reshaped: `expectOnMap` looks at that.
 */
const follows: Readonly<Record<string, string>> = {
  rename: `${shape}: name`,
  // Merged with the band round it, a shape lies where that did.
  merge: `${reshaped}|${shape}: name`,
  'change its kind': `${shape}: ([a-zA-Z]+Type|strokeWidth|outOfBoundsMode)`,
  'change a house': house,
  'build its roof': 'houses polygon: (roof|height|pitch|ridge)',
  'turn an object': 'houses point: (yaw|scale)',
  'change a building in the game': `${reshaped}|${house}`,
  'place an object in the game': `${reshaped}|houses point: (yaw|scale)`,

  'set the ground': `${bunkers}|desert polygon: plantCover`,
  'set a bunker': bunkers,
  'give bunkers a style': `the ground's |${bunkers}`,
  'set the bunkers in the game': bunkers,
  'bring ground forward': 'nothing',
  'widen a stream': 'river line: width|derived hazard',
  'change a water': `${shape}: (hazardType|shore)`,
  'change a shore': `${shape}: shore`,
  'line up the map': '',
  'line up the canopy': 'tree: ',
  'move the footprint': 'nothing',
  'reshape the ground in the game': 'the reshaped ground: ',

  'choose the club': 'the club: address',
  'make it eighteen holes': 'hole 1[0-8]: (new|gone)|tee: (yards|par) on 1[0-8] .* is null',
  'add a tee': `${marker}: new|${lengths}`,
  'rename a tee': `tee: (colour|from)|${marker}: (name|new|gone)|${lengths}`,
  'remove a tee': `tee: from|${marker}: gone|${lengths}`,
  'combine tees': 'tee: (yards|par|from)',

  'place a tee': lengths,
  'place a pin': lengths,
  'place an aim point': lengths,
  'move a pin': `teeBox .*: to|${lengths}`,
  'move a marker': `teeBox .*: to|${lengths}`,
  'move a marker in the game': `teeBox .*: to|${lengths}`,
  'remove a marker': lengths,
  'play to a pin': lengths,
  'order the holes': `${marker}|${lengths}`,

  'copy plants': '(tree|rock): new',
  'fill an area in the game': 'tree area: ',

  'change the look': species,
  'change the look in the game': species,
  'change the trees': species,

  'discard the draft': '',
  'put a version back': '',
  'submit new surroundings': '',
}

/** The course as the gesture is to leave it. New things have no key yet, and are found by their place. */
function withOutcome(outcome: readonly Outcome[], before: Shown, after: Shown): Shown {
  const known = new Set(before.map(({ key }) => key))
  let things = before
  for (const { isGone, facts = {}, ...made } of outcome) {
    const { key, kind = '', points = [], reachM = 0.5 } = made
    const isIt = (thing: Thing) =>
      key
        ? thing.key === key
        : thing.kind === kind && !known.has(thing.key) && isNear(thing.points, points, reachM)
    const changed = (thing: Thing): Thing => ({
      ...thing,
      ...made,
      facts: { ...thing.facts, ...facts },
    })
    if (isGone) things = things.filter(thing => !isIt(thing))
    else if (things.some(isIt)) things = things.map(thing => (isIt(thing) ? changed(thing) : thing))
    else things = [...things, changed(after.find(isIt) ?? placeless(key ?? kind, {}))]
  }
  return things
}

export function expectOutcome(
  gesture: string,
  outcome: readonly Outcome[] | undefined,
  before: Shown,
  after: Shown,
) {
  const views = [withOutcome(outcome ?? [], before, after), after, before] as const
  // An area plants and fells its own trees.
  const [wanted, found] = gesture.includes(' area') ? ownThings(views) : views
  const may = new RegExp(`^(${follows[gesture] ?? (outcome ? 'nothing' : reshaped)})`)
  const differing = differences(wanted!.filter(saysSomething), found!)
  const others = differing.filter(text => !may.test(text))
  if (others.length > 0) throw new Error(`${gesture}: ${others.slice(0, 8).join('\n')}`)
}
