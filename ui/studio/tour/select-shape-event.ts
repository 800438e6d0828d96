/** Asks the map of a step to select one of its shapes, for a tour to point at. */
export const tourSelectShapeEvent = 'studio-tour:select-shape'
