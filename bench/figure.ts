/** A figure that a benchmark prints. It holds while it is no higher than its aim. */
export interface Figure {
  what: string
  value: number
  aim: number
  unit: 'ms' | 'times the floor' | 'MB' | 'left'
}
