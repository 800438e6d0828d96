import type { MutationKey } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { failureText } from '../../frame/failure-text'
import { useSingleMutation } from '../../frame/use-single-mutation'
import { Button } from '../../kit/button'
import { onFirstClick } from '../../kit/second-click'
import styles from './version-history-panel.module.css'

export type TwoTapAction<Result> = {
  label: string
  tooltip: string
  armedTooltip: string
  run(): Promise<Result>
}

/**
 * Reverts that ask for a second tap. Arming one disarms the others. `onEnd` is also called after a
 * failure, without a result: it may be reverted, and only the answer lost.
 */
export function useTwoTaps<Result>(mutationKey: MutationKey, onEnd: (result?: Result) => void) {
  const [armed, setArmed] = useState<string | null>(null)
  const { mutate, data, error, isPending, reset } = useSingleMutation({
    mutationKey,
    toast: ['Changes', 'reverted'],
    mutationFn: (action: TwoTapAction<Result>) => action.run(),
    meta: { quiet: true },
    onSuccess: () => setArmed(null),
    onSettled: result => onEnd(result),
  })
  const button = (id: string, action: TwoTapAction<Result>): ReactNode => {
    const isArmed = armed === id
    const { label, tooltip, armedTooltip } = action
    return (
      <Button
        key={id}
        size="sm"
        variant={isArmed ? 'danger' : 'secondary'}
        title={isArmed ? armedTooltip : tooltip}
        disabled={isPending}
        onClick={onFirstClick(() => {
          if (isArmed) return mutate(action)
          reset()
          setArmed(id)
        })}
      >
        {isArmed ? `Confirm: ${label.charAt(0).toLowerCase()}${label.slice(1)}` : label}
      </Button>
    )
  }
  const failure = error && (
    <p role="alert" className={styles.failure}>
      Couldn't revert: {failureText(error, 'something went wrong')}
    </p>
  )
  return { button, result: data, failure }
}
