import { type ComponentType, lazy } from 'react'

/**
 * A page whose code is fetched when it is first shown. Unlike plain `lazy`, a
 * fetch that failed is tried again the next time the page is drawn.
 */
export function lazyPage<Props extends object>(
  load: () => Promise<{ default: ComponentType<Props> }>,
): ComponentType<Props> {
  const fetchPage = () =>
    lazy(() =>
      load().catch(error => {
        Page = fetchPage()
        throw error
      }),
    ) as unknown as ComponentType<Props>
  let Page = fetchPage()
  return (props: Props) => <Page {...props} />
}
