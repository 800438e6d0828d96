import { SupportInbox } from './support/support-inbox'

export default function SupportInboxPage() {
  return <SupportInbox />
}
