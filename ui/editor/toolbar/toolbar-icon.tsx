import { DrawnIcon } from '../../kit/drawn-icon'

/** Line drawings on a square of 20 units. */
const shapes = {
  select: 'M5 3l10.5 8-5 .9L8 17z',
  spline: 'M4 15C4 7 16 13 16 5M2.5 13.5h3v3h-3zM14.5 3.5h3v3h-3z',
  wand: 'M3 17L12 8M14 2v3M14 9v3M10 5h3M15 5h3',
  undo: 'M7 4L3.5 7.5 7 11M4 7.5h7.5a4.25 4.25 0 010 8.5H8',
  redo: 'M13 4l3.5 3.5L13 11M16 7.5H8.5a4.25 4.25 0 000 8.5H12',
  pick: 'M10 3v3.5M10 13.5V17M3 10h3.5M13.5 10H17M10 10h.01',
  box: 'M3.5 7V3.5H7M13 3.5h3.5V7M16.5 13v3.5H13M7 16.5H3.5V13',
  brush: 'M16.5 3.5L9 11M8.5 10.5l1.5 1.5c.5 3-2 4.5-6.5 4.5 2-1.5 1-5.5 5-6z',
  keys: 'M2.5 5.5h15v9h-15zM5.5 8.5h.01M8.5 8.5h.01M11.5 8.5h.01M14.5 8.5h.01M7 11.75h6',
} as const

export type ToolbarIconName = keyof typeof shapes

export const ToolbarIcon = ({ name }: { name: ToolbarIconName }) => (
  <DrawnIcon path={shapes[name]} grid={20} />
)
