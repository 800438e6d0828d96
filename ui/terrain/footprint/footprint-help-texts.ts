const footprintText = (direction: string) =>
  `How far the footprint reaches ${direction}. The footprint is the course's own ground, built in the finest detail (a height every half metre). In game every hole is played on it; golf reaching past its edge isn't built.`

export const footprintHelpTexts = {
  width: footprintText('east to west'),
  length: footprintText('north to south'),
  centre:
    "Where the footprint's middle sits, in latitude and longitude. Moving it moves the finest-detail ground with it; tapping or dragging on the map does the same.",
  surroundings:
    "How far across the ground built round the footprint reaches. It is coarser than the footprint (a height every metre) and thins out further from play. In game it is the land you see round the course. Auto sizes it as far as can be seen from the course's tees, greens and fairways, measuring that first if it hasn't been, or again if the course's play has changed since it was.",
  horizon:
    'How far across the distant ground reaches, past the surroundings: coarse ground out to the skyline, falling away with the curve of the earth. In game it is the hills and mountains on the horizon; nothing is played or built on it. None: the ground ends at the edge of the surroundings. Auto sizes it as far as can be seen from the course.',
}
