/** What the browser does for `npm run world-files`: painting and encoding. */
import { type PictureView, paintCourse } from './aerial-picture'
import type { CourseScene } from './course-scene'
import { type CameraName, filmSwing } from './swing-film'

/**
 * paint takes it for granted that setScene has run before; the scene then stays until another
 * replaces it.
 */
let scene: CourseScene | undefined

const jobs = {
  setScene(given: CourseScene) {
    scene = given
  },
  /** A JPEG as base64. `filter` makes another camera of it. */
  paint(view: PictureView, quality: number, filter = 'none'): string {
    const canvas = document.createElement('canvas')
    canvas.width = view.width
    canvas.height = view.height
    const context = canvas.getContext('2d')!
    paintCourse(context, scene!, view)
    const developed = document.createElement('canvas')
    Object.assign(developed, { width: view.width, height: view.height })
    const onto = developed.getContext('2d')!
    // A filter acts only on what is drawn after it is set, so the finished picture is copied
    // through it as a whole.
    onto.filter = filter
    onto.drawImage(canvas, 0, 0)
    return developed.toDataURL('image/jpeg', quality).split(',')[1]!
  },
  async film(camera: CameraName) {
    const { film, ...files } = await filmSwing(camera)
    // A plain array of numbers keeps its shape as JSON, where a typed array would become an object
    // with numbered keys.
    return { ...files, film: [...film] }
  },
}

export type PageJobs = typeof jobs
Object.assign(window, { jobs })
