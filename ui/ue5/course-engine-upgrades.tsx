import { UnbuiltPage } from '../frame/unbuilt-page'

export default function CourseEngineUpgrades() {
  return <UnbuiltPage title="Course Engine Upgrades" />
}
