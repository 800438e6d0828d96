/** The select that says more precisely what a shape's surface is, for the surfaces that have one. */
import {
  fenceSurfaces,
  landcoverSurfaces,
  pathSurfaces,
  roadSurfaces,
  stepsLabels,
  stepsSurfaces,
  surfaceClassDefaults,
} from '../../../course/catalogs/surfaces/surface-classes'
import {
  bridgeWidths,
  lineSurfaceWidths,
  roadWidths,
} from '../../../course/catalogs/surfaces/surface-widths'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import type { SelectOption } from '../../kit/select-options'
import { editorSurfaceColours } from '../canvas/surface-colours'
import type { FeatureUpdates } from '../editor-state'
import { titleCaseId } from './surface-options'

export interface TypeField {
  label: string
  title: string
  read: (shape: LayoutFeature) => string
  options: readonly SelectOption[]
  updates: (type: string) => FeatureUpdates
}

const titled = (ids: readonly string[], labels?: ReadonlyMap<string, string>) =>
  ids.map(value => ({ value, label: labels?.get(value) ?? titleCaseId(value) }))

const colourOf = (type: string, usual: string) =>
  editorSurfaceColours.get(type) ?? editorSurfaceColours.get(usual)

export const typeFields: ReadonlyMap<string, TypeField> = new Map<string, TypeField>([
  [
    'out_of_bounds',
    {
      label: 'OOB Mode',
      title: 'Whether the inside or the outside of this line is out of bounds',
      read: ({ outOfBoundsMode = 'outer' }) => outOfBoundsMode,
      options: [
        { value: 'inner', label: 'Inner (Inside = OOB)' },
        { value: 'outer', label: 'Outer (Outside = OOB)' },
      ],
      updates: type => ({ outOfBoundsMode: type === 'inner' ? 'inner' : 'outer' }),
    },
  ],
  [
    'hazard',
    {
      label: 'Hazard Type',
      title: "The penalty area's colour: red gives lateral relief too",
      read: ({ hazardType = 'red' }) => hazardType,
      options: [
        { value: 'red', label: 'Red (Lateral)' },
        { value: 'yellow', label: 'Yellow (Standard)' },
      ],
      updates: hazardType => ({ hazardType }),
    },
  ],
  [
    'bridge',
    {
      label: 'Bridge Type',
      title: 'Which deck the game builds: a wooden plank path bridge or a concrete road bridge',
      read: ({ bridgeType = 'path_bridge' }) => bridgeType,
      options: [
        { value: 'path_bridge', label: 'Path Bridge (wooden plank)' },
        { value: 'road_bridge', label: 'Road Bridge (concrete deck)' },
      ],
      updates: bridgeType => ({ bridgeType, strokeWidth: bridgeWidths.get(bridgeType) }),
    },
  ],
  [
    'road',
    {
      label: 'Road Type',
      title: "What kind of road this is: it sets the road's width and colour",
      read: ({ roadType = surfaceClassDefaults.road }) => roadType,
      options: titled(roadSurfaces),
      updates: roadType => ({
        roadType,
        color: colourOf(roadType, 'road'),
        strokeWidth: roadWidths.get(roadType),
      }),
    },
  ],
  [
    'path',
    {
      label: 'Path Type',
      title: "What kind of path this is: it sets the path's width and colour",
      read: ({ pathType = surfaceClassDefaults.path }) => pathType,
      options: titled(pathSurfaces),
      updates: pathType => ({
        pathType,
        color: colourOf(pathType, 'cart_path'),
        strokeWidth: roadWidths.get(pathType),
      }),
    },
  ],
  [
    'landcover',
    {
      label: 'Ground Cover Type',
      title: 'What covers the ground here: grass, park, meadow, scrub',
      read: ({ landcoverType = surfaceClassDefaults.landcover }) => landcoverType,
      options: titled(landcoverSurfaces, new Map([['landcover', 'Unclassified (OSM import)']])),
      updates: landcoverType => ({ landcoverType, color: colourOf(landcoverType, 'grass') }),
    },
  ],
  [
    'fence',
    {
      label: 'Fence Type',
      title: 'What kind of fence, wall or hedge this is',
      read: ({ fenceType = surfaceClassDefaults.fence }) => fenceType,
      options: titled(fenceSurfaces),
      updates: fenceType => ({
        fenceType,
        color: colourOf(fenceType, 'fence'),
        strokeWidth: lineSurfaceWidths.get(fenceType),
      }),
    },
  ],
  [
    'steps',
    {
      label: 'Step Type',
      title: 'What the steps are made of',
      read: ({ stepsType = surfaceClassDefaults.steps }) => stepsType,
      options: titled(stepsSurfaces, stepsLabels),
      updates: stepsType => ({
        stepsType,
        color: colourOf(stepsType, 'steps'),
        strokeWidth: lineSurfaceWidths.get(stepsType),
      }),
    },
  ],
])
