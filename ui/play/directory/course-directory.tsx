import { useEffect, useLayoutEffect, useRef } from 'react'
import { Link } from 'react-router'
import type { DirectoryHit } from '../../../server/types/directory'
import { directoryPageSize } from '../../courses/listing-texts'
import { ReadState } from '../../frame/read-state'
import { Button } from '../../kit/button'
import { FormInput } from '../../kit/form-input'
import { Notice } from '../../kit/notice'
import styles from './course-directory.module.css'
import type { CoursePick } from './course-pick'
import { PlaceholderRows } from './directory-row'
import rowStyles from './directory-rows.module.css'
import { FilterPanel } from './filter-panel'
import { ListingRows, type StudioRowActions } from './listing-rows'
import { MergeTray } from './merge-tray'
import { useNearPoint } from './near-point'
import { TickRows } from './tick-rows'
import { useDirectorySearch } from './use-directory-search'
import { useFavourite } from './use-favourite'
import { useHeadList } from './use-head-list'
import { useMerge } from './use-merge'

type CourseDirectoryProps = {
  onPick?: (pick: CoursePick) => void
  selectedId?: string | null
  /** In the studio rows carry links instead of being picked. */
  studio?: StudioRowActions
}

const fewestPlaceholders = 6

/** Every club, course and practice facility that the server lists, to search and to pick from. */
export function CourseDirectory({ onPick, selectedId, studio }: CourseDirectoryProps) {
  const isStudio = !!studio
  const search = useDirectorySearch(useNearPoint(), isStudio)
  const head = useHeadList(isStudio)
  const merge = useMerge()
  const turnStar = useFavourite(isStudio)
  const { hits, total, error, isBusy, showPlaceholders } = search

  const top = useRef<HTMLElement>(null)
  const shownPage = useRef(search.page)
  // A page is read from its top, and the buttons that turn it are at its end.
  useEffect(() => {
    if (shownPage.current === search.page) return
    shownPage.current = search.page
    top.current?.scrollIntoView({ block: 'nearest' })
  }, [search.page])

  const pressed = useRef<{ star: Element; top: number } | null>(null)
  const onFavourite = (hit: DirectoryHit) => {
    const star = document.activeElement!
    pressed.current = { star, top: star.getBoundingClientRect().top }
    turnStar(hit)
  }
  // Favourites come and go above the list: it stays under the hand that presses the next star.
  useLayoutEffect(() => {
    const { star, top } = pressed.current ?? {}
    pressed.current = null
    if (star?.isConnected)
      star.closest('main')?.scrollBy(0, star.getBoundingClientRect().top - top!)
  })

  const { mode, tray } = merge
  const rowsOf = (list: readonly DirectoryHit[]) => (
    <ul className={rowStyles.list}>
      {list.map(hit => (
        <li key={hit.id}>
          {mode ? (
            <TickRows hit={hit} mode={mode} onTick={tray.onTick} />
          ) : (
            <ListingRows {...{ hit, onPick, selectedId, studio, onFavourite }} />
          )}
        </li>
      ))}
    </ul>
  )

  return (
    <section className={styles.directory} aria-labelledby="course-directory">
      <header ref={top} className={styles.header}>
        <h2 id="course-directory">Course directory</h2>
        <div className={styles.actions}>
          {!mode && (
            <Button
              size="sm"
              variant="quiet"
              title="Same course listed more than once? Tick every listing of it and merge them into one"
              onClick={merge.start}
            >
              Merge duplicates
            </Button>
          )}
          <Button size="sm" asChild>
            <Link
              to="/app/play/courses/new/guide/find"
              title="Add a course the directory doesn't have yet, in the course editor"
            >
              Add a course
            </Link>
          </Button>
          <Button size="sm" asChild>
            <Link
              to="/app/play/courses/new/guide/find?kind=practice"
              title="Add a driving range, putting green or short-game area, at a course or on its own, in the course editor"
            >
              Add a practice facility
            </Link>
          </Button>
        </div>
      </header>
      <FormInput
        type="search"
        value={search.text}
        aria-label="Search the course directory"
        placeholder="Search for a course, or use the filters to browse"
        className={styles.search}
        onChange={({ target }) => {
          search.setText(target.value)
          target.scrollIntoView({ block: 'nearest' })
        }}
      />
      <FilterPanel
        choices={search.choices}
        count={search.filterCount}
        onChange={search.setChoices}
      />
      {error && <ReadState read={search.read} failed="The courses couldn't be loaded." />}
      {merge.message && (
        <Notice role="status" tone="success" className={styles.message}>
          <span>{merge.message}</span>
          <Button size="sm" title="Hide this message" onClick={merge.hideMessage}>
            OK
          </Button>
        </Notice>
      )}
      {mode && <MergeTray mode={mode} {...tray} />}
      {search.isFirstPage && !search.isSearching && (
        <HeadList head={head} isStudio={isStudio} rowsOf={rowsOf} />
      )}
      {showPlaceholders ? (
        <PlaceholderRows
          count={Math.min(directoryPageSize, Math.max(fewestPlaceholders, hits.length))}
        />
      ) : hits.length > 0 ? (
        rowsOf(hits)
      ) : (
        !isBusy && !error && <p className={styles.none}>No courses match.</p>
      )}
      {search.canTurn && (
        <Paging
          {...{ page: search.page, rows: hits.length, total, isBusy }}
          onPage={search.setPage}
        />
      )}
    </section>
  )
}

type HeadListProps = {
  head: ReturnType<typeof useHeadList>
  isStudio: boolean
  rowsOf: (list: readonly DirectoryHit[]) => React.ReactNode
}

function HeadList({ head, isStudio, rowsOf }: HeadListProps) {
  const rows = head.data?.items ?? []
  if (rows.length === 0 && (head.data || !isStudio)) return null
  return (
    <section className={styles.head}>
      <h3>{isStudio ? 'Your courses' : 'Favourites'}</h3>
      {rows.length > 0 ? (
        rowsOf(rows)
      ) : head.isFetched ? (
        <ReadState read={head} failed="Your courses couldn't be loaded." />
      ) : (
        <PlaceholderRows count={3} />
      )}
    </section>
  )
}

type PagingProps = {
  page: number
  rows: number
  total: number
  isBusy: boolean
  onPage: (page: number) => void
}

function Paging({ page, rows, total, isBusy, onPage }: PagingProps) {
  const first = page * directoryPageSize
  const pages = Math.max(1, Math.ceil(total / directoryPageSize))
  const [from, to, all] = [first + 1, first + rows, total].map(number => number.toLocaleString())
  const turn = (label: string, to: number) => (
    <Button
      size="sm"
      disabled={to < 0 || to >= pages}
      // The page that loads must not take the focus from who turns several by keyboard.
      aria-disabled={isBusy}
      onClick={() => isBusy || onPage(to)}
    >
      {label}
    </Button>
  )
  return (
    <nav className={styles.paging} aria-label="Pages of the directory">
      <span>{rows > 0 && `${from}–${to} of ${all}`}</span>
      <span className={styles.turn}>
        {turn('Previous', page - 1)}
        {`${page + 1} / ${pages}`}
        {turn('Next', page + 1)}
      </span>
    </nav>
  )
}
