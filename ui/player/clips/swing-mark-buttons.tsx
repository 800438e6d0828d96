import { Button } from '../../kit/button'
import styles from './swing-clip-player.module.css'
import type { SwingMarks } from './use-swing-marks'

/** Show and hide what is drawn over a swing. */
export function SwingMarkButtons({ marks }: { marks: SwingMarks }) {
  const { track, trackState, drawing, drawingState, shown, toggle } = marks
  return (
    <div className={styles.group}>
      <Button
        size="sm"
        disabled={!track}
        aria-pressed={!!track && shown.tracking}
        title={
          {
            loading: "Loading the swing's tracking",
            ready: `${shown.tracking ? 'Hide' : 'Show'} the body and club tracking`,
            none: 'This clip has no tracking',
          }[trackState]
        }
        onClick={() => toggle('tracking')}
      >
        {{ loading: 'Tracking…', ready: 'Tracking', none: 'No tracking' }[trackState]}
      </Button>
      {track?.plane && (
        <Button
          size="sm"
          disabled={drawingState === 'loading'}
          aria-pressed={shown.plane}
          title={`${shown.plane ? 'Hide' : 'Show'} the swing plane lines`}
          onClick={() => toggle('plane')}
        >
          Plane
        </Button>
      )}
      {drawing && drawing.shapes.length > 0 && (
        <Button
          size="sm"
          aria-pressed={shown.shapes}
          title={`${shown.shapes ? 'Hide' : 'Show'} the shapes drawn on the swing`}
          onClick={() => toggle('shapes')}
        >
          Shapes
        </Button>
      )}
    </div>
  )
}
