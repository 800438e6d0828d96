import type { UseQueryResult } from '@tanstack/react-query'
import { type ReactNode, useRef } from 'react'
import { ReadState } from '../../frame/read-state'
import { useReadPage } from '../../frame/use-read-page'
import { Pager } from '../../kit/pager'
import shared from '../shared/player.module.css'
import { useListInView } from '../shared/use-list-in-view'

type LeaderboardPagesProps<Board> = {
  read: UseQueryResult<Board>
  offset: number
  pageSize: number
  onOffset: (offset: number) => void
  /** Says that nobody is on the board. */
  none: string
  children: (board: Board) => ReactNode
}

/** A leaderboard with its pager, which stays when a page can't be read. */
export function LeaderboardPages<Board extends { total: number }>({
  read,
  none,
  children,
  ...pager
}: LeaderboardPagesProps<Board>) {
  const { page, total } = useReadPage(read)
  const buttons = useRef<HTMLElement>(null)
  useListInView(buttons, read.data && !read.isPlaceholderData ? pager.offset : null)
  if (page && total === 0) return <p className={shared.note}>{none}</p>
  return (
    <>
      {page ? (
        children(page)
      ) : (
        <ReadState read={read} failed="The leaderboard couldn't be loaded." />
      )}
      <Pager ref={buttons} {...pager} total={total} />
    </>
  )
}
