/** What a player is told when a request gets no answer, whoever sent it. */
export const serverUnreachable = "The server can't be reached. Check your connection."
