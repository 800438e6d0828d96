import { Suspense, use } from 'react'
import { getBridge } from '../../frame/bridge'
import { ErrorBoundary } from '../../frame/errors/error-boundary'
import { Button } from '../../kit/button'
import { GameLinkContext, type GameLinkProps } from './game-link'

/** The studio goes on without the game. */
export function GuideGameLink(props: GameLinkProps) {
  const GameLink = use(GameLinkContext)
  if (!GameLink) return null
  return (
    <ErrorBoundary label="game link" fallback={() => null}>
      <Suspense
        fallback={
          getBridge() && (
            <Button size="sm" disabled>
              Edit in game
            </Button>
          )
        }
      >
        <GameLink {...props} />
      </Suspense>
    </ErrorBoundary>
  )
}
