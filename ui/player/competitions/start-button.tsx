import { useGameStatus } from '../../frame/game-status/game-status-provider'
import { Button, type ButtonProps } from '../../kit/button'
import shared from '../shared/player.module.css'

const installHint = 'Install the game from the Play page first'

/** Starts the game, or says why it cannot. */
export function StartButton({ disabled, title, onClick, ...rest }: ButtonProps) {
  const { install, launching } = useGameStatus()
  const isInstalled = install?.installed ?? false
  return (
    <>
      {!isInstalled && <span className={shared.subtle}>{installHint}</span>}
      <Button
        size="sm"
        variant="primary"
        disabled={disabled || launching || !isInstalled}
        title={title ?? (isInstalled ? undefined : installHint)}
        // A double click must not start two rounds: the server counts each.
        onClick={event => event.detail <= 1 && onClick?.(event)}
        {...rest}
      />
    </>
  )
}
