import { Suspense, use } from 'react'
import { ErrorBoundary } from '../../frame/errors/error-boundary'
import { GameLinkContext, type GameLinkProps } from './game-link'

/** The studio goes on without the game. */
export function GuideGameLink(props: GameLinkProps) {
  const GameLink = use(GameLinkContext)
  if (!GameLink) return null
  return (
    <ErrorBoundary label="game link" fallback={() => null}>
      <Suspense fallback={null}>
        <GameLink {...props} />
      </Suspense>
    </ErrorBoundary>
  )
}
