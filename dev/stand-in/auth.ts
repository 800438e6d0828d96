/** Signing in and the player's own profile. */

import { Refusal } from './refusal'
import type { RouteGroup } from './routing'
import type { State } from './state'
import { type Account, newAccount } from './world/accounts'

// Tokens say whom they belong to, so that a login outlives a restart of the server.
const tokenStart = 'stand-in-'

const tokenOf = ({ id, expiredLogins }: Account) =>
  `${tokenStart}${id}${expiredLogins > 0 ? `-${expiredLogins}` : ''}`

const session = (account: Account) => {
  const { id, email, displayName, role } = account
  return { user: { id, email, displayName, role }, tokens: { accessToken: tokenOf(account) } }
}

export function accountOfToken(state: State, authorization: string | undefined): Account | null {
  const token = authorization?.replace(/^Bearer /, '')
  return state.accounts.find(account => token === tokenOf(account)) ?? null
}

const byEmail = (state: State, email: unknown) => {
  const wanted = String(email).trim().toLowerCase()
  return state.accounts.find(account => account.email === wanted)
}

const profile = ({ password, isConfirmed: _, expiredLogins: __, ...shown }: Account) => ({
  user: { ...shown, hasPassword: password !== '' },
})

function checkNewPassword(password: unknown): string {
  if (typeof password === 'string' && password.length >= 8) return password
  throw new Refusal(400, 'The password needs at least 8 characters', 'weak_password')
}

/** No mail is sent here, so the links in them are made of the address. */
const accountOfLink = (state: State, kind: string, token: unknown) => {
  const account = state.accounts.find(({ email }) => token === `${kind}-${email}`)
  if (!account) throw new Refusal(400, 'This link is no longer valid', 'invalid_token')
  return account
}

export const authRoutes: RouteGroup = {
  everyone: {
    'POST /api/auth/login': ({ state, body }) => {
      const account = byEmail(state, body?.email)
      if (!account || account.password !== body.password) {
        throw new Refusal(400, 'Wrong email or password', 'invalid_credentials')
      }
      if (!account.isConfirmed) {
        const way = 'No mail is sent here: the button below does it.'
        throw new Refusal(403, `Please confirm your email first. ${way}`, 'email_not_verified')
      }
      return session(account)
    },
    'POST /api/auth/register': ({ state, body }) => {
      const email = String(body?.email ?? '')
        .trim()
        .toLowerCase()
      const displayName = String(body?.displayName ?? '').trim()
      if (!email.includes('@') || !displayName) {
        throw new Refusal(400, 'A name and an email address are needed', 'bad_request')
      }
      if (byEmail(state, email)) {
        throw new Refusal(409, 'An account with this email exists already', 'email_taken')
      }
      const password = checkNewPassword(body.password)
      const id = state.nextId('player')
      state.accounts.push(newAccount({ id, email, displayName, password, isConfirmed: false }))
      return { emailVerification: { required: true } }
    },
    // With no inbox to look into, asking for the mail counts as following its link.
    'POST /api/auth/email/verification/request': ({ state, body }) => {
      const account = byEmail(state, body?.email)
      if (account) account.isConfirmed = true
    },
    'POST /api/auth/email/verification/confirm': ({ state, body }) => {
      const account = accountOfLink(state, 'confirm', body?.token)
      account.isConfirmed = true
      return session(account)
    },
    'POST /api/auth/password/request': () => undefined,
    'POST /api/auth/password/reset': ({ state, body }) => {
      const account = accountOfLink(state, 'reset', body?.token)
      account.password = checkNewPassword(body.password)
    },
    'POST /api/auth/logout': () => undefined,
  },
  signedIn: {
    'POST /api/auth/password/change': ({ account, body }) => {
      // Not 401, which would sign the player out.
      if (body?.currentPassword !== account.password) {
        throw new Refusal(400, 'The current password is wrong', 'wrong_password')
      }
      account.password = checkNewPassword(body.newPassword)
    },
    // The real game gets a login for its code; the stand-in game takes the code for one.
    'POST /api/auth/game-handoff': ({ account }) => ({ code: tokenOf(account) }),
    'GET /api/profile/me': ({ account }) => profile(account),
    'PATCH /api/profile/me': ({ account, body }) => {
      const { displayName, handedness, heightCm, ratingGender, bagEntries, clubBuilds } = body ?? {}
      const update = { displayName, handedness, heightCm, ratingGender, bagEntries, clubBuilds }
      const given = Object.entries(update).filter(([, value]) => value !== undefined)
      const before = account.bagEntries
      Object.assign(account, Object.fromEntries(given))
      // A club that leaves the bag can still be compared with others.
      const left = before.filter(({ id }) => !account.bagEntries.some(entry => entry.id === id))
      const deletedAt = new Date().toISOString()
      account.clubBuilds = [...account.clubBuilds, ...left.map(club => ({ ...club, deletedAt }))]
      return profile(account)
    },
  },
}
