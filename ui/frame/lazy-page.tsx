import { type ComponentType, lazy } from 'react'

const failedPages = new Set<() => void>()

/** Called before a failed part of the page is drawn again. */
export function forgetFailedPages() {
  for (const forget of failedPages) forget()
  failedPages.clear()
}

/**
 * A page whose code is fetched when it is first shown. Unlike plain `lazy`, a
 * fetch that failed is made again once an error boundary tries again. Not before:
 * React draws a failed page anew by itself, and would fetch it without end.
 */
export function lazyPage<Props extends object>(
  load: () => Promise<{ default: ComponentType<Props> }>,
): ComponentType<Props> {
  const fetchPage = () =>
    lazy(() =>
      load().catch(error => {
        failedPages.add(() => {
          Page = fetchPage()
        })
        throw error
      }),
    ) as unknown as ComponentType<Props>
  let Page = fetchPage()
  return (props: Props) => <Page {...props} />
}
