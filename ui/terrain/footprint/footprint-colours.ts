export const footprintColours = {
  footprint: '#fc4a03',
  /** Also the ground that is seen. */
  surroundings: '#0080ff',
  horizon: '#a78bfa',
  surveys: '#fce700',
  /** The stored footprint, while a moved one is shown. */
  saved: '#e2e8f0',
}
