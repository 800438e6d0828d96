/** What a player makes of a building. */
import { meshesByStyle, schemesForMesh } from '../../course/catalogs/buildings/building-models'
import { applyRoofEdit } from '../../course/catalogs/buildings/roof-tags'
import type { LayoutFeature } from '../../course/layout/layout-document'
import type { Gesture } from '../gesture'
import { hasNodes, ofShape } from './shapes'

const isHouse = (shape: LayoutFeature) => shape.surface === 'houses' && hasNodes(shape)

export const houseGestures: Record<string, Gesture> = {
  'change a house': ofShape(isHouse, ({ id, houseType = 'house', houseMesh = '' }, pick) => {
    const [model] = meshesByStyle(houseType).flatMap(({ meshes }) => meshes)
    const updates = pick([
      { houseType: 'apartments' },
      { houseType: 'shed' },
      { houseType: 'house' },
      { houseMesh: model?.mesh, houseScheme: undefined },
      { houseMesh: undefined, houseScheme: undefined },
      { houseScheme: schemesForMesh(houseMesh)[0]?.name },
    ])
    return { type: 'UPDATE_FEATURES', featureIds: [id], updates }
  }),
  'build its roof': ofShape(isHouse, ({ id, osmTags }, pick) => {
    const edit = pick([
      { shape: 'gabled' },
      { shape: 'hipped' },
      { shape: 'flat' },
      { shape: 'skillion' },
      { heightM: 7.5 },
      { pitchDeg: 40 },
      { directionDeg: 90 },
    ] as const)
    const updates = { osmTags: applyRoofEdit(osmTags, edit), roofFaces: undefined }
    return { type: 'UPDATE_FEATURES', featureIds: [id], updates }
  }),
}
