/** All that players wrote to support, and how the next answer is drafted. */
import type {
  ReplyTemplate,
  SupportDraft,
  SupportMessage,
  SupportThread,
} from '../../../../server/types/support'
import { seedAccounts } from '../accounts'
import { people } from '../players/people'
import { everydayMail } from './everyday-mail'
import { seedTemplates, suggestedTemplate } from './templates'
import { type ToldConversation, type ToldMessage, toldConversations } from './told-conversations'

/** The template a conversation points to follows from its words, whenever they are read. */
export type Conversation = Omit<SupportThread, 'suggestedTemplateId'> & {
  userId: string | null
  messages: SupportMessage[]
  draft: SupportDraft | null
}

export type SupportState = {
  conversations: Conversation[]
  templates: ReplyTemplate[]
  settings: { autoReply: boolean }
  /** The latest drafting of many; each becomes ready when its time has come. */
  drafting: { startedAt: number; msEach: number; ids: string[]; done: number } | null
}

const conversationCount = 200

export function seedSupport(): SupportState {
  const told = [...toldConversations, ...everydayMail(conversationCount - toldConversations.length)]
  const accounts = new Map<string, Writer>([
    ...people.map(({ id, displayName }): [string, Writer] => [
      id,
      { displayName, email: emailOf(displayName) },
    ]),
    ...seedAccounts().map((account): [string, Writer] => [account.id, account]),
  ])
  const now = Date.now()
  // Numbers were given in the order of arrival.
  told.sort((a, b) => b.messages[0]!.hoursAgo - a.messages[0]!.hoursAgo)
  return {
    settings: { autoReply: false },
    templates: seedTemplates(),
    conversations: told.map((one, index) => conversation(one, 1001 + index, accounts, now)),
    drafting: null,
  }
}

type Writer = { displayName: string; email: string }

export const emailOf = (name: string) =>
  `${name
    .normalize('NFD')
    .toLowerCase()
    .replace(/[^a-z -]/g, '')
    .replaceAll(' ', '.')}@post.example`

function conversation(
  told: ToldConversation,
  number: number,
  accounts: Map<string, Writer>,
  now: number,
): Conversation {
  const account = told.userId ? accounts.get(told.userId) : undefined
  const name = told.name === undefined ? (account?.displayName ?? null) : told.name
  // Who writes without an account has another address than those who have one.
  const ownEmail = account?.email ?? (name && emailOf(name).replace('@post', '@home'))
  const email = told.email === undefined ? ownEmail : told.email
  return {
    id: `thread-${number}`,
    number,
    subject: told.subject,
    status: told.status,
    userId: told.userId ?? null,
    name,
    email: email || null,
    source: told.source,
    appVersion: told.app?.[0] ?? null,
    platform: told.app?.[1] ?? null,
    draft: told.draft ?? null,
    messages: told.messages.map((message, index) => ({
      ...messageFrom(message, name, !!email),
      id: `message-${number}-${index + 1}`,
      createdAt: new Date(now - message.hoursAgo * 3_600_000).toISOString(),
    })),
  }
}

const messageFrom = (
  { from, body, byEmail, emailError, attachments = [] }: ToldMessage,
  name: string | null,
  hasAddress: boolean,
) => {
  const isPlayer = from === 'player'
  return {
    author: isPlayer ? 'player' : 'admin',
    authorName: isPlayer ? name || null : from === 'support' ? 'Ada Admin' : null,
    via: byEmail ? 'email' : null,
    automatic: from === 'automatic',
    emailed: !isPlayer && hasAddress && !emailError,
    emailError: emailError ?? null,
    body,
    attachments: attachments.map(([file, size]) => ({ name: file, sizeBytes: Math.round(size) })),
  }
}

/** What the player said counts, not what was answered. */
export const suggestionFor = (
  { templates }: SupportState,
  { subject, messages }: Conversation,
): ReplyTemplate | undefined =>
  suggestedTemplate(
    templates,
    [subject, ...messages.filter(({ author }) => author !== 'admin').map(one => one.body)].join(
      '\n',
    ),
  )

/** Stands in for the reply that a language model writes from the templates. */
export function draftFor(support: SupportState, conversation: Conversation): SupportDraft {
  const last = conversation.messages.at(-1)!
  if (last.author === 'admin') {
    return { action: 'wait', reason: 'The last message is ours, and the player has not answered.' }
  }
  if (/^(thanks|cheers|perfect|works again|that was it)\b/i.test(last.body)) {
    return { action: 'close', reason: 'The player only says thank you.' }
  }
  const template = suggestionFor(support, conversation)
  const first = conversation.name?.trim().split(/\s+/)[0]
  const hello = first ? `Hi ${first},` : 'Hi,'
  if (!template) {
    const body = `${hello}\n\nthank you for writing. I would like to look into this with the other players; please tell us more on our Discord, where the developers read along.\n\nAda from Tesk Golf`
    return { action: 'reply', template: null, body }
  }
  // What only a person can know stays a gap to fill in.
  const body = template.body.replace(/^Hi \{name\},/, hello)
  return { action: 'reply', template: template.title, body }
}
