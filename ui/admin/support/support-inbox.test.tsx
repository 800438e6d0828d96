// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import type {
  SupportDraft,
  SupportStatus,
  SupportThreadDetail,
  SupportThreadListItem,
} from '../../../server/types/support'
import { openAt, testAccount } from '../../frame/test-app'
import { SupportInbox } from './support-inbox'

/**
 * The body fields cover the writes the inbox makes: a reply's text and a conversation's new
 * status. Requests without a body get an empty object.
 */
type Request = { method: string; path: string; body: { body?: string; status?: SupportStatus } }
type Waiting = Request & { answer: () => void }

/** A support server whose answers arrive when the test lets them. */
function slowServer(numbers: readonly number[]) {
  // Every conversation starts as open, with no answers and no draft.
  const statuses = new Map<number, SupportStatus>(numbers.map(number => [number, 'open']))
  const order = [...numbers]
  const drafts = new Map<number, SupportDraft>()
  const answered = new Map<number, string[]>(numbers.map(number => [number, []]))
  const replies: { to: number; body: string }[] = []
  const waiting: Waiting[] = []
  // Conversations whose player wrote once more. They get a message at 11:00, an hour after all the
  // others, and the list reports that hour too.
  const followUps = new Set<number>()
  const server = {
    ...{ replies, waiting, order, drafts, followUps, statuses, answered, isPatient: false },
    /** Whether requests reach the server, and whether its answers come back. */
    line: 'good' as 'good' | 'loses answers to writes' | 'dead',
  }

  // Every message is dated 10:00, so an answer from support does not move a conversation's last
  // message time. A test that wants the page to notice something newer uses followUps.
  const message = (number: number, index: number, author: string, body: string) => ({
    ...{ id: `m${number}-${index}`, author, authorName: null, createdAt: '2026-01-05T10:00:00Z' },
    ...{ via: null, automatic: false, emailed: false, emailError: null, body, attachments: [] },
  })

  // The question has index 0 and the answers follow from 1, so two answers in conversation 1 give
  // m1-0, m1-1 and m1-2. The follow-up takes 99 to stay clear of them.
  const detail = (number: number): SupportThreadDetail => ({
    thread: {
      ...{ id: `t${number}`, number, subject: `Question ${number}`, name: null, email: 'a@b.c' },
      ...{ source: 'web', appVersion: null, platform: null, suggestedTemplateId: null },
      status: statuses.get(number)!,
    },
    user: null,
    otherThreads: [],
    draft: drafts.get(number) ?? null,
    messages: [
      message(number, 0, 'player', 'Help!'),
      ...answered.get(number)!.map((body, index) => message(number, index + 1, 'admin', body)),
      ...(followUps.has(number)
        ? [{ ...message(number, 99, 'player', 'Solved!'), createdAt: '2026-01-05T11:00:00Z' }]
        : []),
    ],
  })

  // The time must agree with the last message in detail. The page reads a conversation again while
  // the list names a later time than it holds, so 11:00 here and 10:00 there would never come to
  // rest.
  const listItem = (number: number): SupportThreadListItem => ({
    ...{ id: `t${number}`, number, subject: `Question ${number}`, userDisplayName: null },
    ...{ name: null, email: null, draftReady: false },
    lastMessageAt: `2026-01-05T${followUps.has(number) ? 11 : 10}:00:00Z`,
    ...{ lastMessageAuthor: 'player', lastMessagePreview: 'Help!', suggestedTemplateId: null },
    status: statuses.get(number)!,
  })

  // Carries out a request and returns its answer. The endings are checked before the bare number,
  // because the path of a draft or a reply holds a thread number as well. Without a thread in the
  // path the number is NaN, which is falsy and leads on to the list.
  function reply({ method, path, body }: Request): unknown {
    const number = Number(/threads\/t(\d+)/.exec(path)?.[1])
    if (path.endsWith('/summary')) return { open: 1, waitingOnPlayer: 0, closed: 0 }
    if (path.endsWith('/templates')) return { items: [] }
    if (path.endsWith('/drafts')) return { running: false, done: 0, total: 0 }
    if (path.endsWith('/draft')) {
      drafts.set(number, { action: 'reply', body: `draft for #${number}`, template: null })
      return drafts.get(number)
    }
    // A reply does not return here. It falls through to the write below, so one request adds the
    // message, drops the draft, sets the status and answers with the whole conversation.
    if (path.endsWith('/replies')) {
      replies.push({ to: number, body: body.body! })
      answered.get(number)!.push(body.body!)
      drafts.delete(number)
    }
    if (number) {
      if (method !== 'GET') statuses.set(number, body.status!)
      return detail(number)
    }
    // The search text is ignored, so any search finds what the status filter allows. Typing in the
    // search field still makes the page ask for a new list.
    const status = new URL(path, 'http://x').searchParams.get('status')
    const items = order.filter(number => !status || statuses.get(number) === status)
    return { items: items.map(listItem) }
  }

  // The line and the patience are looked up at each request, so a test can change them between two
  // clicks without touching requests already held.
  vi.stubGlobal('fetch', (address: string, { method = 'GET', body }: RequestInit = {}) => {
    const request = {
      method,
      path: String(address).replace(/^https?:\/\/[^/]+/, ''),
      body: body ? JSON.parse(String(body)) : {},
    }
    if (server.line === 'dead') return Promise.reject(new TypeError('Failed to fetch'))
    // The write is carried out before the promise rejects, so the page sees a network failure
    // although the server has the reply. Reads still get their answers.
    if (server.line !== 'good' && request.method !== 'GET') {
      reply(request)
      return Promise.reject(new TypeError('Failed to fetch'))
    }
    if (!server.isPatient) return Promise.resolve(Response.json(reply(request)))
    return new Promise(resolve => {
      // A write takes effect when it is answered, or it may be answered late.
      const result = reply(request)
      // The result is worked out on arrival and answer merely delivers it. A read that is answered
      // late therefore carries the state from when it was asked.
      waiting.push({ ...request, answer: () => resolve(Response.json(result)) })
    })
  })
  return server
}

/**
 * Opens the page on a server of its own and for an account with a new id. Passing both in, as
 * reopen does, shows the same person the same server again, with requests still held there.
 */
async function openInbox(
  numbers: readonly number[],
  server = slowServer(numbers),
  account = testAccount(crypto.randomUUID(), 'admin'),
) {
  const app = await openAt('/app/admin/support', <SupportInbox />, { accounts: [account] })
  await app.shows('Send and close')
  // Waits for one timer inside act, so that promises settled by then have run their callbacks and
  // React has drawn the outcome.
  const tick = () => act(() => new Promise(resolve => setTimeout(resolve)))
  // Answers everything held, oldest first, and lets the page react. Patience stays off afterwards,
  // so a test that wants to hold answers again has to set isPatient once more.
  const settle = async () => {
    server.isPatient = false
    do {
      for (const { answer } of server.waiting.splice(0)) answer()
      await tick()
      await tick()
    } while (server.waiting.length > 0)
  }
  return {
    ...app,
    server,
    /** Looks at another page and comes back. */
    async reopen() {
      await app.close()
      return openInbox(numbers, server, account)
    },
    tick,
    settle,
    // Null while no conversation is open or its messages are still loading.
    area: () => document.querySelector<HTMLTextAreaElement>('form textarea'),
    // Reads the first number in the heading, so "Question 3" gives 3. No heading gives 0, which no
    // conversation has.
    current: () => Number(/\d+/.exec(document.querySelector('h2')?.textContent ?? '')),
    // Null when the conversation is not drawn in the list, for example because a filter leaves it
    // out.
    item: (number: number) =>
      document.querySelector<HTMLElement>(`[title="Open #${number}: Question ${number}"]`),
    // Compares the whole text, so "Send" does not hit "Send and next". A missing or disabled
    // button is passed over quietly, as the random steps need; a press alone does not prove that
    // the button was there.
    press: async (name: string) => {
      const button = [...document.querySelectorAll('button')].find(one => one.textContent === name)
      if (button && !button.disabled) await app.click(button)
    },
  }
}

/** The same shuffle for the same seed. */
function diceOf(seed: number) {
  // Math.imul keeps the low 32 bits that a plain product would round away, and >>> 0 makes the
  // state non-negative, so roll(5) gives 0 to 4. A failing seed can be run again with the same
  // steps.
  let state = seed * 2654435761
  return (sides: number) => {
    state = (Math.imul(state ^ (state >>> 15), 2246822519) + 3266489917) >>> 0
    return state % sides
  }
}

// Each typed text and each draft names the conversation it belongs to. Comparing that number with
// the one the server received shows whether a reply strayed.
test('no reply goes to another player, however clicks, refetches and late answers cross', async () => {
  let sent = 0
  // Each seed starts from a fresh page and server and takes 80 steps, 2000 in all.
  for (let seed = 1; seed <= 25; seed++) {
    const roll = diceOf(seed)
    const inbox = await openInbox([1, 2, 3, 4, 5])
    inbox.server.isPatient = true
    const steps = [
      async () => {
        // The field and the number are read together before typing, so the text names the
        // conversation the field belonged to at that moment. A read-only field holds a reply on
        // its way and is left alone.
        const area = inbox.area()
        const to = inbox.current()
        if (area && !area.readOnly) await inbox.type(area, `for #${to}, line ${roll(1000)}`)
      },
      async () => {
        const item = inbox.item(1 + roll(5))
        if (item) await inbox.click(item)
      },
      () => inbox.press(['Send', 'Send and next', 'Send and close'][roll(3)]!),
      () => inbox.press('Send and next'),
      () => inbox.press(['Draft reply', 'Redraft', 'Close', 'Reopen', 'Mark waiting'][roll(5)]!),
      () => inbox.press('Refresh'),
      () => inbox.press(['All', 'Needs reply (1)'][roll(2)]!),
      // A new message brings another conversation to the top.
      async () => void inbox.server.order.unshift(inbox.server.order.splice(roll(5), 1)[0]!),
      async () => {
        // Answers one held request picked at random, so answers overtake each other. With none
        // waiting, splice returns nothing and just the tick remains.
        const { waiting } = inbox.server
        const [late] = waiting.splice(roll(waiting.length || 1), 1)
        late?.answer()
        await inbox.tick()
      },
    ]
    for (let step = 0; step < 80; step++) {
      const before = { area: inbox.area(), text: inbox.area()?.value, at: inbox.current() }
      // There are 9 steps and the roll gives 0 to 20. From 8 up, 13 of 21 rolls, the last step is
      // taken, so answers keep coming while every other step has one chance in 21.
      const chosen = roll(steps.length + 12)
      await steps[Math.min(chosen, steps.length - 1)]!()
      // Only a click on the page leaves a conversation that is being written in.
      if (chosen >= 7 && before.text?.startsWith('for #') && !before.area?.readOnly) {
        // Rolls from 7 up change the server's order or deliver an answer, with no click by the
        // writer. A text that starts with "for #" was typed by hand, so a field with nothing in it
        // or just a draft may still change place.
        expect(inbox.current()).toBe(before.at)
      }
    }
    await inbox.settle()
    for (const { to, body } of inbox.server.replies) expect(body).toContain(`for #${to}`)
    sent += inbox.server.replies.length
    await inbox.close()
  }
  // The check on each reply would also pass if nothing had been sent. This makes sure that the
  // random steps do get replies out.
  expect(sent).toBeGreaterThan(20)
})

test('a message that moves to the top leaves the open conversation and its reply alone', async () => {
  const inbox = await openInbox([1, 2, 3])
  expect(inbox.current()).toBe(1)
  // Conversation 3 now leads the list, so a page that opened the first one after each refresh
  // would leave 1.
  inbox.server.order.reverse()
  await inbox.press('Refresh')
  await inbox.settle()
  expect(inbox.current()).toBe(1)

  await inbox.type(inbox.area()!, 'for #1')
  await inbox.type(inbox.find('[type=search]'), 'Question')
  await inbox.settle()
  expect([inbox.current(), inbox.area()!.value]).toEqual([1, 'for #1'])

  // What the player wrote since is read before the reply is sent.
  inbox.server.followUps.add(1)
  // Other search text asks for a new list, which now dates conversation 1 at 11:00. The page holds
  // messages up to 10:00, so it reads the conversation again and must keep the typed reply.
  await inbox.type(inbox.find('[type=search]'), 'Questio')
  await inbox.settle()
  await inbox.shows('Solved!')
  expect(inbox.area()!.value).toBe('for #1')
  await inbox.close()
})

test('a late answer to a reply leaves the conversation opened since, and what is typed there', async () => {
  const inbox = await openInbox([1, 2, 3])
  inbox.server.isPatient = true
  await inbox.type(inbox.area()!, 'for #1')
  await inbox.press('Send and next')
  // This press comes while the answer to the first is still held. The list of replies at the end
  // shows that it sent nothing more.
  await inbox.press('Send and next')
  // Conversation 3 can now load at once, while the answer about conversation 1 stays held until
  // settle.
  inbox.server.isPatient = false
  await inbox.click(inbox.item(3)!)
  await inbox.tick()
  await inbox.type(inbox.area()!, 'for #3')
  await inbox.settle()
  expect([inbox.current(), inbox.area()!.value]).toEqual([3, 'for #3'])
  expect(inbox.server.replies).toEqual([{ to: 1, body: 'for #1' }])
  await inbox.close()
})

test('ten replies in a row take no way back to the list', async () => {
  const inbox = await openInbox([1, 2, 3])
  // Sending from 1 opens 2 and sending from 2 opens 3. The focus has to be in the new reply each
  // time, so that typing goes on without a click.
  for (const number of [1, 2]) {
    await inbox.type(inbox.area()!, `for #${number}`)
    await inbox.press('Send and next')
    await inbox.settle()
    await inbox.until(() => inbox.current() === number + 1, 'the next conversation')
    expect(document.activeElement).toBe(inbox.area())
  }
  await inbox.close()
})

test('a double click sends one reply, and not the draft for the next player', async () => {
  const inbox = await openInbox([1, 2, 3])
  inbox.server.drafts.set(2, { action: 'reply', body: 'draft for #2', template: null })
  await inbox.type(inbox.area()!, 'for #1')
  // A browser counts the clicks of a double click in detail, 1 and then 2. The page settles in
  // between, which is the hardest case: the second click lands when the button already belongs to
  // conversation 2 and its draft fills the reply.
  for (const detail of [1, 2]) {
    const click = new MouseEvent('click', { detail, bubbles: true, cancelable: true })
    await act(async () => inbox.button('Send and next').dispatchEvent(click))
    await inbox.settle()
    await inbox.until(() => inbox.area()?.value === 'draft for #2', 'the next one')
  }
  expect(inbox.server.replies).toEqual([{ to: 1, body: 'for #1' }])
  await inbox.close()
})

test('a draft fills an untouched reply, also when it was asked for in another conversation', async () => {
  const inbox = await openInbox([1, 2])
  inbox.server.isPatient = true
  // The draft is asked for in conversation 1 and its answer is held until conversation 2 is open.
  // There the reply must stay empty, and the draft must be found on return to 1.
  await inbox.press('Draft reply')
  inbox.server.isPatient = false
  await inbox.click(inbox.item(2)!)
  await inbox.tick()
  await inbox.settle()
  expect([inbox.current(), inbox.area()!.value]).toEqual([2, ''])
  await inbox.click(inbox.item(1)!)
  expect(inbox.area()!.value).toBe('draft for #1')
  await inbox.close()
})

test('a draft that comes while somebody writes leaves the cursor where it is', async () => {
  const inbox = await openInbox([1])
  inbox.server.isPatient = true
  await inbox.press('Draft reply')
  await inbox.type(inbox.area()!, 'for #1')
  // Selects one character in the middle of the text. A textarea whose value is replaced moves its
  // cursor to the end, so the selection shows whether it was kept.
  inbox.area()!.setSelectionRange(2, 3)
  await inbox.settle()
  await inbox.until(() => inbox.area()!.value.includes('draft'), 'the draft')
  const { selectionStart, selectionEnd } = inbox.area()!
  expect([selectionStart, selectionEnd]).toEqual([2, 3])
  await inbox.close()
})

test('a half-written reply waits while other conversations and pages are looked at, and is not lost with the window', async () => {
  // Reopening gives a new set of helpers, so the variable is assigned again. open reads it at each
  // call and therefore works on the page shown now.
  let inbox = await openInbox([1, 2])
  const open = async (number: number) => {
    await inbox.click(inbox.item(number)!)
    await inbox.until(() => inbox.area() !== null, 'the reply')
  }
  await inbox.type(inbox.area()!, 'for #1, half')
  await open(2)
  await inbox.type(inbox.area()!, 'for #2, half')
  inbox = await inbox.reopen()
  expect(inbox.area()!.value).toBe('for #1, half')
  // dispatchEvent returns false when a listener has prevented the default, which is how a page
  // asks the browser to warn before the window closes.
  expect(dispatchEvent(new Event('beforeunload', { cancelable: true }))).toBe(false)
  inbox.server.isPatient = true
  await inbox.press('Draft reply')
  await inbox.type(inbox.area()!, 'for #1, more')
  await inbox.settle()
  await inbox.until(() => inbox.area()!.value.includes('draft'), 'the draft')
  // The draft goes below the text after a blank line and replaces nothing.
  expect(inbox.area()!.value).toBe('for #1, more\n\ndraft for #1')
  await open(2)
  expect(inbox.area()!.value).toBe('for #2, half')

  // It may also be on its way meanwhile: then it is sent, and does not wait to be sent again.
  inbox.server.isPatient = true
  await inbox.press('Send')
  inbox.server.isPatient = false
  // The page closes while the reply's answer is held. The new page shares the server, so its
  // settle can still deliver that answer.
  inbox = await inbox.reopen()
  // Lists conversation 2 whatever status the reply has given it.
  await inbox.press('All')
  await inbox.until(() => inbox.item(2) !== null, 'the list')
  await open(2)
  // The reopened page must know that this reply is on its way: the field is locked until the
  // answer comes and is then emptied.
  expect(inbox.area()!.readOnly).toBe(true)
  await inbox.settle()
  await inbox.until(() => inbox.area()!.value === '', 'the emptied reply')
  expect(inbox.server.replies).toHaveLength(1)
  await inbox.close()
})

test('a reply whose answer is lost goes out once', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const inbox = await openInbox([1, 2])
  const { server } = inbox
  await inbox.type(inbox.area()!, 'for #1')
  server.line = 'loses answers to writes'
  await inbox.press('Send and next')
  await inbox.until(() => inbox.current() === 2, 'the next conversation')

  // The whole line is dead for a while: only later can anybody know.
  await inbox.type(inbox.area()!, 'for #2')
  const reachable = globalThis.fetch
  // The request is passed on before the line is cut, because the server looks at the line when it
  // is called. The reply is thus taken and its answer lost, and the reads that could tell what
  // became of it fail as well.
  vi.stubGlobal('fetch', (address: string, options: RequestInit) => {
    const answer = reachable(address, options)
    if (options?.method === 'POST') server.line = 'dead'
    return answer
  })
  await inbox.press('Send')
  await inbox.shows("can't be reached")
  expect(inbox.area()!.value).toBe('for #2')
  server.line = 'good'
  // The server already has this reply, so the button may close the conversation but must not send
  // the text a second time.
  await inbox.press('Send and close')
  await inbox.until(() => inbox.area()!.value === '', 'the end of the reply')
  expect(server.statuses.get(2)).toBe('closed')
  expect(server.replies).toEqual([
    { to: 1, body: 'for #1' },
    { to: 2, body: 'for #2' },
  ])
  await inbox.close()
})

test('whoever answers hears of a colleague who was faster, and may still send', async () => {
  const inbox = await openInbox([1])
  const { server } = inbox
  // Puts an answer straight into the conversation, as a colleague's would be. It does not count in
  // replies, which holds what this page sent.
  const answer = (body: string) => server.answered.get(1)!.push(body)
  const told = 'has answered meanwhile'
  await inbox.type(inbox.area()!, 'mine')
  answer('theirs')
  await inbox.press('Send')
  await inbox.shows(told)
  await inbox.shows('theirs')
  // The first press sends nothing and keeps the text, so the writer can read the colleague's
  // answer before deciding.
  expect([server.replies, inbox.area()!.value]).toEqual([[], 'mine'])

  // Also where their reply has long been shown above the one that is being written.
  answer('and another')
  await inbox.press('Refresh')
  await inbox.shows('and another')
  await inbox.press('Send')
  await inbox.settle()
  expect(server.replies).toEqual([])
  // The second press comes after the notice and goes through, although the colleague's answers are
  // still there.
  await inbox.press('Send')
  await inbox.until(() => inbox.area()!.value === '', 'the end of the reply')
  // Who begins only now has read them all.
  await inbox.type(inbox.area()!, 'thanks')
  await inbox.press('Send')
  await inbox.until(() => inbox.area()!.value === '', 'the end of the next reply')
  expect(server.replies.map(({ body }) => body)).toEqual(['mine', 'thanks'])
  await inbox.close()
})

test('of years of conversations, the next ones are drawn once the end of the list is in sight', async () => {
  // Holds the callback of the newest observer, so the test can report the end of the list as seen
  // without any real scrolling.
  let seeEnd = () => {}
  class Observer {
    constructor(tell: (seen: { isIntersecting: boolean }[]) => void) {
      seeEnd = () => tell([{ isIntersecting: true }])
    }
    observe() {}
    disconnect() {}
  }
  vi.stubGlobal('IntersectionObserver', Observer)
  const inbox = await openInbox(Array.from({ length: 150 }, (_, index) => index + 1))
  // The first hundred conversations are drawn at once and number 101 is not. Reaching the end
  // brings the rest, up to 150.
  expect([inbox.item(100), inbox.item(101)]).toEqual([expect.anything(), null])
  await act(async () => seeEnd())
  expect(inbox.item(150)).not.toBeNull()
  await inbox.close()
})

test('what a search or filter finds is shown from the top, however far the list was scrolled', async () => {
  const inbox = await openInbox([1, 2, 3])
  // Looks the list up at each use, because a new filter or search replaces the element.
  const list = () => inbox.find('[aria-label="Conversations"]')
  list().scrollTop = 500
  await inbox.type(inbox.find('[type="search"]') as HTMLInputElement, 'Question')
  expect(list().scrollTop).toBe(0)
  list().scrollTop = 500
  await inbox.press('All')
  expect(list().scrollTop).toBe(0)
  await inbox.close()
})

test('what a colleague has closed meanwhile does not open as needing a reply', async () => {
  const inbox = await openInbox([1, 2, 3])
  const { statuses } = inbox.server
  await inbox.type(inbox.area()!, 'for #1')
  // Changed on the server alone: the list on the page still has conversation 2 as open, so going
  // on has to wait for a fresh list.
  statuses.set(2, 'closed')
  await inbox.press('Send and next')
  await inbox.until(() => inbox.current() === 3, 'the next one that needs a reply')

  await inbox.press('All')
  await inbox.settle()
  // The page may still remember 3 as open from the earlier list. Opening the first of that list
  // would show a closed conversation, while the fresh one holds just 1.
  statuses.set(3, 'closed').set(1, 'open')
  await inbox.press('Needs reply (1)')
  await inbox.until(() => inbox.current() > 0, 'a conversation')
  expect(inbox.current()).toBe(1)
  await inbox.close()
})

test('a look at the conversation leaves a half-written template as it is', async () => {
  const inbox = await openInbox([1])
  await inbox.press('Templates')
  await inbox.shows('Keywords')
  const name = inbox.find('form input[maxlength]') as HTMLInputElement
  await inbox.type(name, 'Black screen')
  await inbox.press('Templates')
  await inbox.press('Templates')
  // Gives false if the field was removed, so this checks that the same element stayed in the page
  // as well as what it holds.
  expect(document.contains(name) && name.value).toBe('Black screen')
  await inbox.close()
})
