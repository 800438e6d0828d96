import { directoryApi } from '../../frame/api/server'
import { useSingleMutation } from '../../frame/use-single-mutation'

/** Stores a picture that a player lays under the course. */
export const useReferenceImageUpload = (courseId: string) =>
  useSingleMutation({
    mutationKey: ['courses', 'picture', courseId],
    toast: ['Picture', 'uploaded'],
    mutationFn: async (file: File): Promise<{ key: string; aspect: number }> => {
      const aspect = await imageAspectOf(file)
      const { uploadUrl, objectKey } = await directoryApi.referenceImageUpload(courseId, {
        fileName: file.name,
        contentType: file.type,
        fileSizeBytes: file.size,
      })
      const headers = { 'Content-Type': file.type }
      const response = await fetch(uploadUrl, { method: 'PUT', body: file, headers })
      if (!response.ok) throw new Error(`The picture didn't upload (${response.status})`)
      return { key: objectKey, aspect }
    },
    // The step says it above the map.
    meta: { quiet: true },
  })

/** Height over width. */
async function imageAspectOf(file: File): Promise<number> {
  const picture = await createImageBitmap(file).catch(() => {
    throw new Error("That file isn't a picture this app can show")
  })
  const { width, height } = picture
  picture.close()
  return width > 0 ? height / width : 1
}
