/** Takes the queries out of a text's addresses: a signed address lets in everybody who reads it. */
export const withoutQueries = (text: string): string =>
  text.replace(/(\b(?:https?|wss?):\/\/[^\s?"'<>]*)\?[^\s"'<>)\]]*/gi, '$1')

type Breadcrumb = { message?: string; data?: Record<string, unknown> }

/** The same for what a crash report tells of the time before. */
export function breadcrumbWithoutQueries<Crumb extends Breadcrumb>(crumb: Crumb): Crumb {
  const { message, data } = crumb
  const { 'http.query': _query, url, ...others } = data ?? {}
  return {
    ...crumb,
    ...(message && { message: withoutQueries(message) }),
    ...(data && {
      data: { ...others, ...(url !== undefined && { url: withoutQueries(String(url)) }) },
    }),
  }
}
