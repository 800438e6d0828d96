/*
 * Renders `UnbuiltPage` for the settings, giving it just the title.
 */
import { UnbuiltPage } from '../unbuilt-page'

export default function SettingsPage() {
  return <UnbuiltPage title="Settings" />
}
