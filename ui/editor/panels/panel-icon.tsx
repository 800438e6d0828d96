import { DrawnIcon } from '../../kit/drawn-icon'

/** Line drawings on a square of 16 units. */
const shapes = {
  grip: 'M6 4h.01M10 4h.01M6 8h.01M10 8h.01M6 12h.01M10 12h.01',
  chevron: 'M6 4l4 4-4 4',
  shown:
    'M1.5 8S4 3.5 8 3.5 14.5 8 14.5 8 12 12.5 8 12.5 1.5 8 1.5 8zM8 6.2a1.8 1.8 0 100 3.6 1.8 1.8 0 000-3.6',
  hidden:
    'M2.5 2.5l11 11M6.2 3.8A6 6 0 018 3.5c4 0 6.5 4.5 6.5 4.5a11 11 0 01-1.8 2.3M4 5.2A11 11 0 001.5 8S4 12.5 8 12.5a6 6 0 002.2-.4',
  locked: 'M4 7.5h8v5.5H4zM5.5 7.5V5.3a2.5 2.5 0 015 0v2.2',
  unlocked: 'M4 7.5h8v5.5H4zM5.5 7.5V5.3a2.5 2.5 0 014.8-1',
  shape: 'M3 12.5L4.5 4l6 1.5 3 6z',
  up: 'M5 10l3-3 3 3',
  down: 'M5 6.5l3 3 3-3',
  remove: 'M4.5 4.5l7 7M11.5 4.5l-7 7',
} as const

export type PanelIconName = keyof typeof shapes

export const PanelIcon = ({ name }: { name: PanelIconName }) => (
  <DrawnIcon path={shapes[name]} grid={16} size={14} strokeWidth={name === 'grip' ? 2 : 1.4} />
)
