import { Button } from '../../kit/button'
import { HelpPopover } from '../../map/help-popover'
import type { MapPanelProps } from '../map/map-panel-props'
import { LookPanel } from './look-panel'
import styles from './map-panels.module.css'

const grounds = [
  {
    id: 'parkland',
    label: 'Parkland',
    title: "Rough and deep rough under everything past the course's shapes",
  },
  {
    id: 'desert',
    label: 'Desert',
    title: "Desert under everything past the course's shapes",
  },
] as const

export function CourseGroundPanel({ course }: MapPanelProps) {
  const { look, setLook } = course
  return (
    <LookPanel
      name="The course's ground"
      tour="course-ground"
      title={
        <>
          Course ground{' '}
          <HelpPopover title="Course ground">
            What the course is everywhere no shape covers: mown rough on a parkland course, desert
            on a desert one, in its soil (Desert style). What grows there is the Trees step's tree
            style: a desert course starts on its own desert's. Drawing offers its own first: deep
            rough on a parkland course, desert on a desert one. Changing it doesn't repaint shapes
            already there: change those on each shape.
          </HelpPopover>
        </>
      }
    >
      <div className={styles.pair}>
        {grounds.map(({ id, label, title }) => (
          <Button
            key={id}
            size="sm"
            className={styles.choice}
            aria-pressed={(look.ground || 'parkland') === id}
            title={title}
            onClick={() => setLook({ ground: id })}
          >
            {label}
          </Button>
        ))}
      </div>
    </LookPanel>
  )
}
