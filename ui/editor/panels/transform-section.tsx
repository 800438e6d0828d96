import type { ReactNode } from 'react'
import { Button } from '../../kit/button'
import { SectionToggleHeader } from '../../map/help-popover'
import type { EditorAction } from '../editor-state'
import { useSplineEditor } from '../editor-store'
import { ChoiceButtons } from './fields'
import styles from './panel.module.css'
import type { SelectedShapes } from './selected-shapes'
import { useKeptState } from './use-kept-state'

/** The number that the text holds; null for none and for 0, which changes nothing. */
export function usableNumber(text: string): number | null {
  const number = Number.parseFloat(text)
  return Number.isFinite(number) && number !== 0 ? number : null
}

const scaleModes = [
  {
    value: 'each',
    label: 'Each',
    title: "Scale each shape about its own center — sizes change, positions don't",
  },
  {
    value: 'group',
    label: 'Group',
    title: 'Scale the whole selection about its combined center, gaps included',
  },
] as const

/** Moves, turns, grows and scales the selection by numbers. */
export function TransformSection({ selected: { ids } }: { selected: SelectedShapes }) {
  const { dispatch } = useSplineEditor()
  const [isOpen, setOpen] = useKeptState('transform', false)
  const [texts, setTexts] = useKeptState('transform texts', {
    x: '0',
    y: '0',
    angle: '0',
    offset: '1',
    percent: '1',
  })
  const [mode, setMode] = useKeptState<'each' | 'group'>('scale mode', 'each')

  const field = (
    key: keyof typeof texts,
    name: string,
    { placeholder, step = 'any' }: { placeholder?: string; step?: number | 'any' } = {},
  ) => (
    <input
      type="number"
      className={styles.number}
      aria-label={name}
      placeholder={placeholder}
      step={step}
      value={texts[key]}
      onChange={event => setTexts({ ...texts, [key]: event.currentTarget.value })}
    />
  )
  const apply = (action: EditorAction | false) => action && dispatch(action)

  const move = () => {
    const [deltaX, deltaY] = [texts.x, texts.y].map(Number.parseFloat) as [number, number]
    const isMove = Number.isFinite(deltaX) && Number.isFinite(deltaY) && (deltaX || deltaY)
    apply(!!isMove && { type: 'MOVE_FEATURES', featureIds: ids, deltaX, deltaY })
  }
  const rotate = () => {
    const angleDegrees = usableNumber(texts.angle)
    apply(angleDegrees !== null && { type: 'ROTATE_FEATURES', featureIds: ids, angleDegrees })
  }
  const offset = () => {
    const offsetMeters = usableNumber(texts.offset)
    apply(offsetMeters !== null && { type: 'OFFSET_FEATURES', featureIds: ids, offsetMeters })
  }
  const scale = () => {
    const percent = usableNumber(texts.percent)
    if (percent === null || percent <= -100) return
    const type = mode === 'group' ? 'SCALE_FEATURES_FROM_CENTER' : 'SCALE_FEATURES'
    dispatch({ type, featureIds: ids, scale: 1 + percent / 100 })
  }

  return (
    <div className={styles.section}>
      <SectionToggleHeader
        label="Transform"
        topic="transform"
        action={isOpen ? 'Hide' : 'Show'}
        onToggle={() => setOpen(!isOpen)}
      />
      {isOpen && (
        <>
          <TransformRow label="Move (meters)" title="Move the selection by these" onApply={move}>
            {field('x', 'Move X', { placeholder: 'X' })}
            {field('y', 'Move Y', { placeholder: 'Y' })}
          </TransformRow>
          <TransformRow
            label="Rotate (degrees)"
            title="Turn the selection clockwise"
            onApply={rotate}
          >
            {field('angle', 'Rotate')}
          </TransformRow>
          <TransformRow
            label="Offset (meters)"
            title="Grow or shrink each outline in place"
            onApply={offset}
          >
            {field('offset', 'Offset', { placeholder: 'Outset / inset', step: 0.1 })}
          </TransformRow>
          <TransformRow
            label="Scale (percent)"
            title="Make the selection larger or smaller"
            onApply={scale}
            above={
              <ChoiceButtons
                label="Scale mode"
                choices={scaleModes}
                value={mode}
                onChoose={setMode}
              />
            }
          >
            {field('percent', 'Scale', {
              placeholder: mode === 'group' ? 'Percent (whole layout)' : 'Percent',
              step: 1,
            })}
          </TransformRow>
        </>
      )}
    </div>
  )
}

type TransformRowProps = {
  label: string
  title: string
  onApply: () => void
  above?: ReactNode
  children: ReactNode
}

function TransformRow({ label, title, onApply, above, children }: TransformRowProps) {
  return (
    <div className={styles.field}>
      <span>{label}</span>
      {above}
      <form className={styles.apply} noValidate onSubmit={event => event.preventDefault()}>
        {children}
        {/* Enter in the field clicks it, too. */}
        <Button
          type="submit"
          size="sm"
          title={title}
          onClick={({ currentTarget }) => {
            // Ctrl+Z is to take back the change, and not what was typed.
            currentTarget.focus()
            onApply()
          }}
        >
          Apply
        </Button>
      </form>
    </div>
  )
}
