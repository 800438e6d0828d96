import type { TooltipRenderProps } from 'react-joyride'
import { Button } from '../../kit/button'
import { turnToursOff } from './tour-memory'
import styles from './tour-tooltip.module.css'

/** What a tour says about the control it points at. */
export function TourTooltip({ step, index, size, controls, isLastStep }: TooltipRenderProps) {
  const forward = isLastStep ? 'Finish' : 'Next'
  return (
    <div
      role="alertdialog"
      aria-modal
      data-tour-words=""
      className={styles.tooltip}
      aria-label={typeof step.title === 'string' ? step.title : 'Tour'}
    >
      <header>
        <h2>{step.title}</h2>
        <span>
          {index + 1} of {size}
        </span>
      </header>
      <p>{step.content}</p>
      <footer>
        <Button
          size="sm"
          variant="quiet"
          aria-label="Skip"
          title="Close this tour"
          onClick={() => controls.skip()}
        >
          Skip
        </Button>
        <Button
          size="sm"
          variant="quiet"
          title="Stop tours starting on their own. The Tour button on each step still plays its tour."
          onClick={() => {
            turnToursOff()
            controls.skip()
          }}
        >
          Skip all tours
        </Button>
        <span className={styles.space} />
        {index > 0 && (
          <Button size="sm" title="The previous stop" onClick={() => controls.prev()}>
            Back
          </Button>
        )}
        <Button
          size="sm"
          variant="primary"
          // The tour engine puts the focus here.
          data-action="primary"
          aria-label={forward}
          title={isLastStep ? 'End the tour' : 'The next stop'}
          onClick={() => controls.next()}
        >
          {forward}
        </Button>
      </footer>
    </div>
  )
}
