/** What a player is told of a request that got no answer, whoever sent it. */
export const serverUnreachable = "The server can't be reached. Check your connection."

/** By this, as its `code`, the page knows such a failure. */
export const unreachableCode = 'server-unreachable'
