/*
 * Draws small line icons by name from SVG paths, whose coordinates fit the 24-unit grid passed to
 * DrawnIcon.
 */
import { DrawnIcon } from '../kit/drawn-icon'

const lines = {
  rename: 'M4 20l1-4L16 5l3 3L8 19zM14 7l3 3',
  delete: 'M5 7h14M10 7V4h4v3M7 7l1 13h8l1-13M10.5 11v5M13.5 11v5',
  versions: 'M12 4l8 4-8 4-8-4zM4 12l8 4 8-4M4 16l8 4 8-4',
  save: 'M5 13l4 4L19 7',
  cancel: 'M6 6l12 12M18 6L6 18',
}

export const LineIcon = ({ name }: { name: keyof typeof lines }) => (
  <DrawnIcon path={lines[name]} grid={24} />
)
