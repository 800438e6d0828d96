type DrawnIconProps = {
  /** A path on a square of `grid` units. */
  path: string
  grid: number
  size?: number
  strokeWidth?: number
}

/** A line drawing in the colour of the text beside it. */
export function DrawnIcon({ path, grid, size = 18, strokeWidth = 1.6 }: DrawnIconProps) {
  return (
    <svg
      viewBox={`0 0 ${grid} ${grid}`}
      width={size}
      height={size}
      fill="none"
      stroke="currentColor"
      strokeWidth={strokeWidth}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      <path d={path} />
    </svg>
  )
}
