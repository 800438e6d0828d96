import { type Send, serverClient } from '../../server/server-client'

/** The server's contract over a transport of the host, which knows one login: the page's. */
export const signedInClient = (send: Send) =>
  serverClient({ authedRequest: send, publicRequest: send, optionalAuthRequest: send })
