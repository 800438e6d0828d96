/** The support inbox: conversations, their drafted replies and the templates. */
import { setTimeout } from 'node:timers/promises'
import type {
  DraftProgress,
  SupportAccount,
  SupportMessage,
  SupportStatus,
  SupportThread,
  SupportThreadDetail,
  SupportThreadListItem,
} from '../../server/types/support'
import { Refusal } from './refusal'
import type { RouteGroup } from './routing'
import { editing, findRow } from './rows'
import type { State } from './state'
import { daysAgo } from './world/calendar'
import { people } from './world/players/people'
import {
  type Conversation,
  draftFor,
  emailOf,
  type SupportState,
  suggestionFor,
} from './world/support/conversations'

const admin = '/api/support/admin'
const statuses: SupportStatus[] = ['open', 'waitingOnPlayer', 'closed']

/** A drafted reply takes a language model its time. */
const draftMs = 2500
const longestRunMs = 8000

const find = ({ support }: State, id: string | undefined) =>
  findRow(support.conversations, id, 'Conversation')

function accountOf({ accounts, rounds }: State, userId: string | null): SupportAccount | null {
  const account = accounts.find(({ id }) => id === userId)
  if (account) {
    return {
      displayName: account.displayName,
      createdAt: daysAgo(380, 10),
      roundCount: rounds.filter(
        ({ ownerId, isPractice, completedAt, abandoned }) =>
          ownerId === account.id && !isPractice && completedAt && !abandoned,
      ).length,
      email: account.email,
      emailVerified: account.isConfirmed,
    }
  }
  const index = people.findIndex(({ id }) => id === userId)
  const person = people[index]
  if (!person) return null
  return {
    displayName: person.displayName,
    createdAt: daysAgo(30 + index * 23, 9),
    roundCount: 10 + ((index * index * 37) % 1900),
    email: index % 9 === 6 ? null : emailOf(person.displayName),
    emailVerified: index % 5 !== 2,
  }
}

function threadOf(support: SupportState, conversation: Conversation): SupportThread {
  const { userId: _, messages: __, draft: ___, ...thread } = conversation
  return { ...thread, suggestedTemplateId: suggestionFor(support, conversation)?.id ?? null }
}

function listItem(state: State, conversation: Conversation): SupportThreadListItem {
  const { id, number, subject, status, name, email } = conversation
  const last = conversation.messages.at(-1)!
  return {
    id,
    number,
    subject,
    status,
    userDisplayName: accountOf(state, conversation.userId)?.displayName ?? null,
    name,
    email,
    lastMessageAt: last.createdAt,
    lastMessageAuthor: last.author,
    lastMessagePreview: last.body.replace(/\s+/g, ' ').slice(0, 140),
    suggestedTemplateId: suggestionFor(state.support, conversation)?.id ?? null,
    draftReady: conversation.draft?.action === 'reply',
  }
}

function detail(state: State, conversation: Conversation): SupportThreadDetail {
  const { userId, email } = conversation
  const isSamePlayer = (other: Conversation) =>
    other !== conversation &&
    ((userId !== null && other.userId === userId) || (email !== null && other.email === email))
  return {
    thread: threadOf(state.support, conversation),
    user: accountOf(state, userId),
    messages: conversation.messages,
    otherThreads: state.support.conversations
      .filter(isSamePlayer)
      .map(({ id, number, subject, status }) => ({ id, number, subject, status })),
    draft: conversation.draft,
  }
}

/** Puts down the drafts whose time has come, and says how far the drafting is. */
function catchUpDrafts({ support }: State): DraftProgress {
  const { drafting } = support
  if (!drafting) return { running: false, done: 0, total: 0 }
  const { startedAt, msEach, ids } = drafting
  const due = Math.min(ids.length, Math.floor((Date.now() - startedAt) / msEach))
  for (const id of ids.slice(drafting.done, due)) {
    const conversation = support.conversations.find(one => one.id === id)
    if (conversation?.status === 'open') conversation.draft = draftFor(support, conversation)
  }
  drafting.done = due
  return { running: due < ids.length, done: due, total: ids.length }
}

function isMeant({ number, subject, name, email }: SupportThreadListItem, text: string): boolean {
  if (text.startsWith('#')) return `#${number}` === text
  return [subject, name, email].some(field => field?.toLowerCase().includes(text))
}

/** A mailbox that refused a reply refuses the next one too. */
function replyMessage(
  { id, email, messages }: Conversation,
  body: string,
  authorName: string,
): SupportMessage {
  const emailError = messages.findLast(message => message.emailError)?.emailError ?? null
  return {
    id: `message-${id}-${messages.length + 1}`,
    author: 'admin',
    authorName,
    createdAt: new Date().toISOString(),
    via: null,
    automatic: false,
    emailed: email !== null && !emailError,
    emailError: email === null ? null : emailError,
    body,
    attachments: [],
  }
}

function statusFrom(value: unknown): SupportStatus {
  const status = statuses.find(one => one === value)
  if (!status) throw new Refusal(400, 'No such status', 'bad_request')
  return status
}

export const supportRoutes: RouteGroup = {
  admin: {
    [`GET ${admin}/summary`]: ({ state }) =>
      Object.fromEntries(
        statuses.map(status => [
          status,
          state.support.conversations.filter(one => one.status === status).length,
        ]),
      ),
    [`GET ${admin}/threads`]: ({ state, query }) => {
      catchUpDrafts(state)
      const { status, userId, q = '' } = Object.fromEntries(query)
      const items = state.support.conversations
        .filter(one => (!status || one.status === status) && (!userId || one.userId === userId))
        .map(one => listItem(state, one))
        .filter(item => isMeant(item, q.trim().toLowerCase()))
      return { items: items.sort((a, b) => b.lastMessageAt.localeCompare(a.lastMessageAt)) }
    },
    [`GET ${admin}/threads/:id`]: ({ state, params }) => {
      catchUpDrafts(state)
      return detail(state, find(state, params.id))
    },
    [`PATCH ${admin}/threads/:id`]: ({ state, params, body }) => {
      const conversation = find(state, params.id)
      conversation.status = statusFrom(body.status)
      return detail(state, conversation)
    },
    [`POST ${admin}/threads/:id/replies`]: ({ state, params, body, account }) => {
      const conversation = find(state, params.id)
      if (!body.body?.trim()) throw new Refusal(400, 'Write a reply', 'bad_request')
      conversation.status = statusFrom(body.status)
      conversation.draft = null
      conversation.messages.push(replyMessage(conversation, body.body, account.displayName))
      return detail(state, conversation)
    },
    [`POST ${admin}/threads/:id/draft`]: async ({ state, params }) => {
      const conversation = find(state, params.id)
      await setTimeout(draftMs)
      conversation.draft = draftFor(state.support, conversation)
      return conversation.draft
    },
    [`GET ${admin}/drafts`]: ({ state }) => catchUpDrafts(state),
    [`POST ${admin}/drafts`]: ({ state, body }) => {
      const { support } = state
      if (catchUpDrafts(state).running) {
        throw new Refusal(409, 'Replies are being drafted already', 'drafting')
      }
      const ids = support.conversations
        .filter(({ status, draft }) => status === 'open' && (!draft || body?.redraft))
        .map(({ id }) => id)
      if (ids.length > 0) {
        const msEach = Math.min(draftMs, longestRunMs / ids.length)
        support.drafting = { startedAt: Date.now(), msEach, ids, done: 0 }
      }
      return { queued: ids.length }
    },
    [`GET ${admin}/settings`]: ({ state }) => state.support.settings,
    [`PATCH ${admin}/settings`]: ({ state, body }) => Object.assign(state.support.settings, body),
    [`GET ${admin}/templates`]: ({ state }) => ({ items: state.support.templates }),
    ...editing(`${admin}/templates`, 'template', state => state.support.templates),
  },
}
