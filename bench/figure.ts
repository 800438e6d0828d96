/** A line of the table that ends a run of the benchmarks: held while it is not above its aim. */
export interface Figure {
  what: string
  value: number
  aim: number
  unit: 'ms' | 'times the floor' | 'MB' | 'left'
}
