/** Writes a longitude so that it lies beside another across the date line: seen from 180, -179.9 is 180.1. */
export const longitudeNear = (lon: number, near: number) =>
  lon + 360 * Math.round((near - lon) / 360)
