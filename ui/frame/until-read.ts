const restMs = 15_000

/**
 * A refetch interval for reads whose failure nobody is told of, and which no button repeats: the
 * course of somebody whose connection was gone for a moment must not stay without its trees.
 */
export const untilRead = ({ state }: { state: { status: string; data?: unknown } }) =>
  state.status === 'error' && state.data === undefined ? restMs : false
