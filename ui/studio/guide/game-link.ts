import { type ComponentType, createContext } from 'react'
import type { CourseMapEditor } from '../map/course-map-editor'

/** Shows look values in the running game before they are kept; null shows those that are. */
export type PreviewLook = (fields: Readonly<Record<string, string>> | null) => void

export type GameLinkProps = {
  directoryId: string
  course: CourseMapEditor
  /** Takes the preview while the link is there, and null afterwards. */
  onPreviewLookChange(preview: PreviewLook | null): void
}

/**
 * The guide's button for the running game, which keeps course and game alike. It belongs to the play
 * pages, which use the studio, so that the app hands it in.
 */
export const GameLinkContext = createContext<ComponentType<GameLinkProps> | null>(null)
