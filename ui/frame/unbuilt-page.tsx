import { PageHeader } from '../kit/page-header'
import { Page } from './page'

/** Holds the address of a page that is still to come. */
export function UnbuiltPage({ title }: { title: string }) {
  return (
    <Page>
      <PageHeader title={title} description="This page isn’t built yet." />
    </Page>
  )
}
