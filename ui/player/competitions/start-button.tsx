import { useGameStatus } from '../../frame/game-status/game-status-provider'
import { launchBlock } from '../../frame/game-status/launch-block'
import { Button, type ButtonProps } from '../../kit/button'
import shared from '../shared/player.module.css'

/** Starts the game, or says why it cannot. */
export function StartButton({ disabled, title, onClick, ...rest }: ButtonProps) {
  const game = useGameStatus()
  const isMissing = !game.install?.installed && !game.syncing
  const blocked = isMissing ? 'Install the game from the Play page first' : launchBlock(game)
  return (
    <>
      {blocked && !game.launching && <span className={shared.subtle}>{blocked}</span>}
      <Button
        size="sm"
        variant="primary"
        disabled={disabled || blocked !== null}
        title={blocked ?? title}
        // A double click must not start two rounds: the server counts each.
        onClick={event => event.detail <= 1 && onClick?.(event)}
        {...rest}
      />
    </>
  )
}
