/*
 * Draws the support inbox: a list of conversations to filter, search and narrow by topic, beside
 * the open conversation or the template editor. One reducer holds what these parts share, and they
 * change it through dispatch. The server's data comes from queries, and the topic is applied to
 * the list here, before it is drawn. While rendering, the inbox tells the reducer when a settled
 * list is there, so that a conversation can be opened or followed by the next. The open
 * conversation is read separately by its id, and the time of its last message in the list decides
 * whether it is read again.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useMemo, useReducer } from 'react'
import { failureText } from '../../frame/failure-text'
import { ReadState } from '../../frame/read-state'
import { ownData } from '../../frame/use-read-page'
import { Button } from '../../kit/button'
import { classNames } from '../../kit/class-names'
import { FormInput } from '../../kit/form-input'
import { Notice } from '../../kit/notice'
import { PageHeader } from '../../kit/page-header'
import { SelectField } from '../../kit/select-field'
import admin from '../shared/admin.module.css'
import { GrowingItems } from './growing-items'
import {
  everyTopic,
  type InboxAction,
  type InboxState,
  inboxReducer,
  newInbox,
  shownThreads,
  threadsAfter,
  topicOf,
  topicOptions,
} from './inbox-state'
import { ReplyComposer } from './reply-composer'
import styles from './support.module.css'
import {
  type StatusFilter,
  supportThreadsKey,
  useDraftProgress,
  useReplyTemplates,
  useSupportList,
  useSupportSummary,
  useSupportThread,
} from './support-queries'
import { statusLooks } from './support-texts'
import { TemplateEditor } from './template-editor'
import { ThreadListItem } from './thread-list'

/**
 * One shared array rather than a new one at each render, so that titles below is not built again
 * while the templates load. Being never[], it also stands in for an empty list of conversations.
 */
const noTemplates: never[] = []

export function SupportInbox() {
  const [inbox, dispatch] = useReducer(inboxReducer, newInbox)
  const { status, topic, currentId } = inbox
  // Spaces around the search neither start a new request nor reset the list. The field itself
  // shows the text as typed.
  const search = inbox.search.trim()
  const list = useSupportList(status, search)
  const templates = useReplyTemplates()
  const progress = useDraftProgress()
  const known = templates.data?.items ?? noTemplates
  const titles = useMemo(() => new Map(known.map(({ id, title }) => [id, title])), [known])
  const found = ownData(list)
  // Ends the "Loading…" text once a fetch since mounting has finished and left nothing to show,
  // even if another attempt is running.
  const hasFailed = !found && list.isFetchedAfterMount
  const listed = found?.items ?? noTemplates
  const shown = shownThreads(listed, topic, titles)

  // What stands in an older list may be answered by now, and a topic can't be told before the
  // templates are there.
  const isListSettled =
    list.isSuccess && !list.isFetching && (topic === everyTopic || !templates.isPending)
  const firstId = shown[0]?.id ?? null
  // Dispatching during rendering makes React render again at once, so the reducer has to clear
  // awaitsList or this would never end. With nothing listed and nothing open there is nothing to
  // report, and the wait goes on until a later list brings a conversation.
  if (inbox.awaitsList && isListSettled && (firstId !== null || currentId !== null)) {
    dispatch({ type: 'list-arrived', firstId })
  }
  if (inbox.goesOnTo && isListSettled) {
    // The candidates are in order and the first one still shown wins. With 2 and 3 to go on to and
    // 2 closed meanwhile, it is 3; with neither left it is null. Waiting for the settled list is
    // what makes this check worth anything, and the reducer has to clear goesOnTo here too.
    const to = inbox.goesOnTo.find(id => shown.some(thread => thread.id === id)) ?? null
    dispatch({ type: 'gone-on', to })
  }

  // An empty list means that nothing needs a reply just when no search or topic narrows the open
  // conversations.
  const isAllAnswered = status === 'open' && !search && topic === everyTopic

  return (
    <div className={styles.inbox}>
      <section className={styles.column} aria-label="Inbox">
        <InboxTools inbox={inbox} dispatch={dispatch} list={list} titles={titles} />
        {list.isRefetchError && (
          <Notice tone="danger" className={styles.failure}>
            {failureText(list.error, 'No answer')}
          </Notice>
        )}
        {/* Each filter and search begins at the top of its list. */}
        <ul
          key={`${status} ${topic} ${search}`}
          className={styles.threads}
          aria-label="Conversations"
        >
          <GrowingItems items={shown}>
            {thread => (
              <li key={thread.id}>
                <ThreadListItem
                  thread={thread}
                  isSelected={thread.id === currentId}
                  topic={titles.get(topicOf(thread, titles))}
                  onChoose={() => dispatch({ type: 'choose', id: thread.id })}
                />
              </li>
            )}
          </GrowingItems>
          {shown.length === 0 && (
            <li className={styles.empty}>
              {!found ? (
                <ReadState read={list} failed="The conversations couldn't be loaded." />
              ) : isAllAnswered ? (
                'Nothing needs a reply.'
              ) : (
                'No conversations.'
              )}
            </li>
          )}
        </ul>
      </section>

      {inbox.holdsTemplates && (
        <section
          className={styles.panel}
          hidden={!inbox.showsTemplates}
          aria-label="Reply templates"
        >
          {templates.data ? (
            <TemplateEditor templates={known} progress={progress} />
          ) : (
            <div className={styles.empty}>
              <ReadState read={templates} failed="The templates couldn't be loaded." />
            </div>
          )}
        </section>
      )}
      {/* Only hidden behind the templates: a reply may be half written. */}
      <section className={styles.place} hidden={inbox.showsTemplates} aria-label="Conversation">
        <CurrentThread
          id={currentId}
          isComing={inbox.awaitsList && list.isFetching && !hasFailed}
          lastMessageAt={listed.find(({ id }) => id === currentId)?.lastMessageAt}
          focusesReply={inbox.focusesReply}
          templates={known}
          followers={threadsAfter(shown, currentId)}
          dispatch={dispatch}
        />
      </section>
    </div>
  )
}

/**
 * lastMessageAt is undefined when the open conversation is not in the current list, as after a
 * change of filter. It stays open then, but the list can't prompt a new read.
 */
type CurrentProps = Pick<
  React.ComponentProps<typeof ReplyComposer>,
  'focusesReply' | 'templates' | 'followers' | 'dispatch'
> & { id: string | null; isComing: boolean; lastMessageAt: string | undefined }

function CurrentThread({ id, isComing, lastMessageAt, ...rest }: CurrentProps) {
  // Called before the early return because hooks must run at every render. Without an id the query
  // is disabled and sends nothing.
  const thread = useSupportThread(id, lastMessageAt)
  if (!id) return <p className={styles.empty}>{isComing ? 'Loading…' : 'Pick a conversation.'}</p>
  // The key gives each conversation a composer of its own, so the state of one reply can't carry
  // over to the next player. Data is checked before errors, so a failed refetch leaves the
  // conversation and its reply in place.
  if (thread.data) return <ReplyComposer key={id} detail={thread.data} {...rest} />
  return (
    <div className={styles.empty}>
      <ReadState read={thread} failed="The conversation couldn't be loaded." />
    </div>
  )
}

/**
 * The statuses keep the order of statusLooks, with "All" last. The cast is needed because
 * Object.entries turns the keys into plain strings.
 */
const filters = [
  ...Object.entries(statusLooks).map(([value, { label }]) => ({ value, label })),
  { value: 'all', label: 'All' },
] as { value: StatusFilter; label: string }[]

/**
 * The list is handed down rather than queried again here, so Refresh and the topics work on the
 * very query that the inbox shows.
 */
type ToolsProps = {
  inbox: InboxState
  dispatch: (action: InboxAction) => void
  list: ReturnType<typeof useSupportList>
  titles: ReadonlyMap<string, string>
}

function InboxTools({ inbox, dispatch, list, titles }: ToolsProps) {
  const cache = useQueryClient()
  const summary = useSupportSummary()
  const { status, topic, showsTemplates } = inbox
  // Empty for "all" and until the summary has loaded. One open conversation gives " (1)", which
  // becomes part of the button's text.
  const count = (value: StatusFilter) =>
    value === 'all' || !summary.data ? '' : ` (${summary.data[value]})`

  return (
    <div className={styles.filters}>
      <PageHeader title="Support" />
      <fieldset className={classNames(admin.choices, styles.statuses)} aria-label="Show">
        {filters.map(({ value, label }) => (
          <button
            key={value}
            type="button"
            className={classNames(admin.chip, styles.filter)}
            aria-pressed={value === status}
            title={`Show conversations: ${label}`}
            onClick={() => dispatch({ type: 'filter', by: { status: value } })}
          >
            {label}
            {count(value)}
          </button>
        ))}
      </fieldset>
      <div className={styles.filterLine}>
        <div
          className={styles.topics}
          title="Show only the conversations that suggest one template, to answer them in a row"
        >
          <SelectField
            aria-label="Topic"
            isSearchable={false}
            value={topic}
            options={topicOptions(list.data?.items ?? noTemplates, topic, titles)}
            onChange={topic => dispatch({ type: 'filter', by: { topic } })}
          />
        </div>
        <Button
          size="sm"
          aria-pressed={showsTemplates}
          title={
            showsTemplates
              ? 'Back to the conversation'
              : 'Change the reply templates and their keywords'
          }
          onClick={() => dispatch({ type: 'toggle-templates' })}
        >
          Templates
        </Button>
      </div>
      <div className={styles.filterLine}>
        <FormInput
          type="search"
          aria-label="Search conversations"
          placeholder="Search name, email, subject, #42"
          className={styles.search}
          value={inbox.search}
          onChange={event => dispatch({ type: 'search', text: event.target.value })}
        />
        <Button
          size="sm"
          title="Check for new messages"
          disabled={list.isFetching}
          onClick={() => {
            // Nothing waits for these three reads. The button is disabled by the list's fetching
            // alone, and a failure of the list appears in the notice above it.
            void list.refetch()
            void summary.refetch()
            // The open conversation may have got one of them, or may have failed to load.
            void cache.refetchQueries({ queryKey: supportThreadsKey, type: 'active' })
          }}
        >
          Refresh
        </Button>
      </div>
    </div>
  )
}
