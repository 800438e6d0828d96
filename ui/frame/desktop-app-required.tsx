import type { ReactNode } from 'react'
import { Card } from '../kit/card'
import { Page } from './page'

/** What the web app shows in place of a page that needs the host. */
export function DesktopAppRequired({ children }: { children: ReactNode }) {
  return (
    <Page>
      <Card title="Desktop app required" description={children} />
    </Page>
  )
}
