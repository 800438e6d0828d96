/**
 * What the inbox shows. The current conversation is held here, not read off the
 * list: a list that was fetched anew must never change it under a writer's hands.
 */
import type { SupportThreadListItem } from '../../../server/types/support'
import type { StatusFilter } from './support-queries'

export const everyTopic = ''
export const noTopic = 'none'

export type InboxState = {
  status: StatusFilter
  search: string
  /** A template's id, `noTopic`, or `everyTopic`. */
  topic: string
  currentId: string | null
  /** Picked by hand, or written to. A search leaves it open. */
  isChosen: boolean
  /** The next list that arrives opens its first conversation. */
  awaitsList: boolean
  /** The next of them that is still in the list opens, after a reply. */
  goesOnTo: readonly string[] | null
  /** The writer goes on from one reply to the next. */
  focusesReply: boolean
  showsTemplates: boolean
  /** Once opened they stay, like the conversation behind them: one may be half changed. */
  holdsTemplates: boolean
}

export const newInbox: InboxState = {
  status: 'open',
  search: '',
  topic: everyTopic,
  currentId: null,
  isChosen: false,
  awaitsList: true,
  goesOnTo: null,
  focusesReply: false,
  showsTemplates: false,
  holdsTemplates: false,
}

export type InboxAction =
  | { type: 'filter'; by: Partial<Pick<InboxState, 'status' | 'topic'>> }
  | { type: 'search'; text: string }
  | { type: 'choose'; id: string }
  /** Its reply was typed in. */
  | { type: 'write'; id: string }
  /** Its reply was sent, and the next one is wanted. */
  | { type: 'go-on'; from: string; to: readonly string[] }
  /** Null when colleagues have answered them all. */
  | { type: 'gone-on'; to: string | null }
  | { type: 'list-arrived'; firstId: string | null }
  | { type: 'toggle-templates' }

const open = (state: InboxState, id: string): InboxState => ({
  ...state,
  currentId: id,
  isChosen: true,
  awaitsList: false,
  goesOnTo: null,
  focusesReply: false,
})

export function inboxReducer(state: InboxState, action: InboxAction): InboxState {
  switch (action.type) {
    case 'filter':
      return {
        ...state,
        ...action.by,
        currentId: null,
        isChosen: false,
        awaitsList: true,
        goesOnTo: null,
      }
    case 'search': {
      const isSame = action.text.trim() === state.search.trim()
      return {
        ...state,
        search: action.text,
        awaitsList: state.awaitsList || (!isSame && !state.isChosen),
      }
    }
    case 'choose':
      return { ...open(state, action.id), showsTemplates: false }
    case 'write':
      return state.currentId === action.id && !state.isChosen ? open(state, action.id) : state
    case 'go-on':
      // The answer came late, and another conversation is open by now.
      if (state.currentId !== action.from) return state
      return { ...state, goesOnTo: action.to }
    case 'gone-on':
      if (!action.to) return { ...state, goesOnTo: null }
      return { ...open(state, action.to), focusesReply: true }
    case 'list-arrived':
      return {
        ...state,
        currentId: action.firstId,
        isChosen: false,
        // An empty inbox opens what comes first.
        awaitsList: action.firstId === null,
        focusesReply: false,
      }
    case 'toggle-templates':
      return { ...state, showsTemplates: !state.showsTemplates, holdsTemplates: true }
  }
}

type Threads = readonly SupportThreadListItem[]
type Titles = ReadonlyMap<string, string>

/** A template that was deleted is no topic any more. */
export const topicOf = ({ suggestedTemplateId: id }: SupportThreadListItem, titles: Titles) =>
  id !== null && titles.has(id) ? id : noTopic

export const shownThreads = (listed: Threads, topic: string, titles: Titles): Threads =>
  topic === everyTopic ? listed : listed.filter(thread => topicOf(thread, titles) === topic)

export function topicOptions(listed: Threads, topic: string, titles: Titles) {
  const count = (id: string) => listed.filter(thread => topicOf(thread, titles) === id).length
  return [
    { value: everyTopic, label: `Every topic (${listed.length})` },
    ...[...titles, [noTopic, 'No suggestion'] as const]
      .map(([value, title]) => ({ value, title, count: count(value) }))
      // The chosen one stays, or the select would not tell why the list is empty.
      .filter(({ value, count }) => count > 0 || value === topic)
      .map(({ value, title, count }) => ({ value, label: `${title} (${count})` })),
  ]
}

/** Where "Send and next" may lead; a conversation that is not in the list leads to its start. */
export const threadsAfter = (shown: Threads, currentId: string | null): string[] =>
  shown.slice(shown.findIndex(({ id }) => id === currentId) + 1).map(({ id }) => id)
