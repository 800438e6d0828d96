import type { ReactNode } from 'react'
import { Tooltip } from '../kit/tooltip'

type HoverTipProps = { tip: ReactNode; className?: string; children: ReactNode }

/** Explains a mark below it, also to those who come by keyboard. */
export const HoverTip = ({ tip, className, children }: HoverTipProps) => (
  <Tooltip text={tip} side="bottom">
    {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the tip shows on focus */}
    <span tabIndex={0} className={className}>
      {children}
    </span>
  </Tooltip>
)
