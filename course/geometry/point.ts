/** A place on the course canvas in metres: x grows to the east, y to the south. */
export type Point = [number, number]

/** A place on earth, in degrees. */
export type LatLon = { lat: number; lon: number }

/** Open, or with its first point repeated at the end: each function says which it gives. */
export type Ring = Point[]
export type Line = Point[]

/** Puts a longitude and latitude on the canvas. */
export type Projector = (lon: number, lat: number) => Point

export type AxisBox = { minX: number; minY: number; maxX: number; maxY: number }
