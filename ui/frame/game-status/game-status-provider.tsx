import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react'
import { getBridge } from '../bridge'
import { createGameKeeper, type GameFacts, type GameOperations } from './game-keeper'

export type GameStatus = GameFacts & GameOperations

const GameStatusContext = createContext<GameStatus | null>(null)

export function useGameStatus(): GameStatus {
  const status = useContext(GameStatusContext)
  if (!status) throw new Error('useGameStatus must be used within a GameStatusProvider')
  return status
}

export function GameStatusProvider({ children }: { children: ReactNode }) {
  const [keeper] = useState(() => createGameKeeper(getBridge()))
  useEffect(() => keeper.start(), [keeper])
  const facts = useSyncExternalStore(keeper.subscribe, keeper.facts)
  const status = useMemo(() => ({ ...facts, ...keeper.operations }), [facts, keeper])
  return <GameStatusContext value={status}>{children}</GameStatusContext>
}
