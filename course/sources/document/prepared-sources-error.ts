export class PreparedSourcesError extends Error {
  override name = 'PreparedSourcesError'

  constructor(
    readonly code: string,
    detail = '',
  ) {
    super(`Prepared sources: ${code}${detail && ` (${detail})`}`)
  }
}
