/** The server's address; a build without one talks to a development server on this machine. */
export const apiAddress = (configured: string) => configured || 'http://localhost:4000'
