/** The same longitude, counted so that it lies beside another: 180.1 is -179.9, seen from 180. */
export const longitudeNear = (lon: number, near: number) =>
  lon + 360 * Math.round((near - lon) / 360)
