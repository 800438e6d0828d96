/** A place on the course canvas in metres: x grows to the east, y to the south. */
export type Point = [number, number]
