/** The small placeable objects of a course. The game builds each from a model of its own. */

export interface FurnitureType {
  /** The value of a placed object's `teskgolf:library_object` tag. */
  type: string
  name: string
  hint: string
  category: 'golf' | 'yard' | 'street' | 'scenery'
  /** Width and depth in metres at scale 1. */
  footprintM: readonly [number, number]
  /** Whether the game can build it; until then it is listed but cannot be placed. */
  ready: boolean
  /** Reads after "it waits on". */
  waitsOn?: string
}

type Row = readonly [type: string, name: string, hint: string, widthM: number, depthM: number]

const of = (category: FurnitureType['category'], rows: readonly Row[]): FurnitureType[] =>
  rows.map(([type, name, hint, widthM, depthM]) => {
    return { type, name, hint, category, footprintM: [widthM, depthM], ready: true }
  })

const waiting = (type: FurnitureType): FurnitureType => {
  return { ...type, ready: false, waitsOn: 'the Fab / Megascans golf furniture' }
}

export const furnitureCatalog: readonly FurnitureType[] = [
  ...of('golf', [
    ['bench', 'Bench', 'A wooden bench beside a tee or green', 1.8, 0.6],
    ['hazard_stake', 'Hazard stake', 'A penalty-area stake at the edge of a hazard', 0.1, 0.1],
  ]),
  ...of('golf', [
    ['ball_washer', 'Ball washer', 'A ball washer on a post, beside a tee', 0.4, 0.4],
    ['tee_sign', 'Tee sign', "The hole's sign at its tee: number, par and yardage", 1, 0.3],
    ['water_cooler', 'Water cooler', 'A drinking-water cooler on its stand', 0.5, 0.5],
    ['yardage_post', 'Yardage post', 'A yardage marker post at the side of the fairway', 0.2, 0.2],
    ['course_bin', 'Course bin', 'A litter bin at a tee or by the cart path', 0.5, 0.5],
  ]).map(waiting),
  ...of('yard', [
    ['patio_set', 'Patio set', 'A table and four chairs', 2.4, 2.4],
    ['bbq', 'Barbecue', 'A kettle barbecue', 0.8, 0.6],
    ['garden_shed', 'Garden shed', 'A small timber shed', 2.4, 1.8],
    ['trampoline', 'Trampoline', 'A round garden trampoline', 3.6, 3.6],
    ['planter', 'Planter', 'A planter box with shrubs', 1.2, 0.5],
  ]),
  ...of('street', [
    ['lamp_post', 'Street lamp', 'A street lamp on its post', 0.4, 0.4],
    ['hydrant', 'Hydrant', 'A fire hydrant', 0.4, 0.4],
    ['mailbox', 'Mailbox', 'A cluster mailbox', 0.8, 0.5],
    ['garbage_bin', 'Garbage bin', 'A wheeled garbage bin', 0.6, 0.7],
    ['recycling_bin', 'Recycling bin', 'A wheeled recycling bin', 0.6, 0.7],
    ['bus_shelter', 'Bus shelter', 'A bus shelter with its bench', 3.5, 1.5],
    ['bus_stop_sign', 'Bus stop sign', 'A bus stop flag on its pole', 0.3, 0.3],
    ['stop_sign', 'Stop sign', 'A stop sign', 0.6, 0.2],
    ['yield_sign', 'Yield sign', 'A yield sign', 0.6, 0.2],
    ['street_name_sign', 'Street name sign', 'A street name sign on its post', 0.6, 0.2],
    ['speed_sign', 'Speed sign', 'A speed limit sign', 0.6, 0.2],
    ['one_way_sign', 'One-way sign', 'A one-way sign', 0.6, 0.2],
    ['car_sedan', 'Car (sedan)', 'A parked sedan', 4.7, 1.9],
    ['car_suv', 'Car (SUV)', 'A parked SUV', 4.9, 2],
    ['car_pickup', 'Pickup truck', 'A parked pickup truck', 5.8, 2.1],
  ]),
  ...of('scenery', [
    ['water_tower', 'Water tower', 'A water tower on legs', 10, 10],
    ['silo', 'Silo', 'A farm silo', 6, 6],
    ['storage_tank', 'Storage tank', 'A round storage tank', 12, 12],
    ['wind_turbine', 'Wind turbine', 'A wind turbine', 8, 8],
    ['cell_tower', 'Cell tower', 'A mobile phone mast', 3, 3],
    ['radio_tower', 'Radio tower', 'A lattice radio tower', 6, 6],
    ['mast', 'Mast', 'A guyed mast', 2, 2],
  ]),
]

const types = new Map(furnitureCatalog.map(entry => [entry.type, entry]))

export const furnitureTypeOf = (type: string): FurnitureType | undefined => types.get(type)
