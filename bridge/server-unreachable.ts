/** What players are told when a request got no answer: pages and host use the same words. */
export const serverUnreachable = "The server can't be reached. Check your connection."

/** By this, as its `code`, the page knows such a failure. */
export const unreachableCode = 'server-unreachable'

/** And by this, that the server no longer takes the login that the page gave. */
export const loginRefusedCode = 'login-refused'
