/** Asks the map of a step to select one of its shapes, for a tour to point at. */
export const tourSelectShapeEvent = 'studio-tour:select-shape'
/** Some of a step's cards are there only while nothing is selected. */
export const tourSelectNothingEvent = 'studio-tour:select-nothing'
