/** Publishing courses of the editor project, and moving them to a newer engine. */
import { requiredEngineGeneration } from '../../../bridge/required-engine'
import { notFound, Refusal } from '../refusal'
import type { RouteGroup, SignedInCall } from '../routing'
import { findRow } from '../rows'
import { openUpload, uploadAddress, uploadedFile } from '../uploads'
import type { CourseVersion } from '../world/published-courses'
import { findPublished } from './published-courses'

function openCourseUpload(call: SignedInCall, kind: string) {
  const { state, body } = call
  const { courseId, fileName, contentType, fileSizeBytes } = body
  findPublished(state, courseId)
  const key = `${courseId}/${state.nextId(kind)}/${fileName}`
  return { upload: openUpload(call, key, { contentType, bytes: fileSizeBytes }) }
}

/** 3 for version 1.3: earlier ones may have been deleted. */
const numberOf = ({ versionLabel }: CourseVersion) => Number(versionLabel.split('.')[1])

const platformKeys = {
  Windows: 'windowsObjectKey',
  Linux: 'linuxObjectKey',
  Mac: 'macObjectKey',
} as const

export const courseUploadRoutes: RouteGroup = {
  signedIn: {
    'POST /api/courses/uploads/presign': call => openCourseUpload(call, 'package'),
    'POST /api/courses/uploads/source-presign': call => openCourseUpload(call, 'source'),
    'POST /api/courses/uploads/complete': ({ state, body }) => {
      const course = findPublished(state, body.courseId)
      uploadedFile(state, body.objectKey)
      const packageKeys = Object.fromEntries(
        Object.entries(platformKeys).flatMap(([platform, field]) =>
          body[field] ? [[platform, String(body[field])]] : [],
        ),
      )
      if (!Object.values(packageKeys).includes(body.objectKey)) {
        throw new Refusal(400, 'The main package is none of the platforms', 'bad_request')
      }
      const nameOf = (key: string) => key.slice(key.lastIndexOf('/') + 1)
      const platforms = Object.entries(packageKeys).map(([platform, key]) => ({
        platform,
        fileName: nameOf(key),
        fileSizeBytes: uploadedFile(state, key).length,
      }))
      if (body.sourceObjectKey) uploadedFile(state, body.sourceObjectKey)
      for (const version of course.versions) version.isActive = false
      const { engineVersion, autoMigrated = false, migratedFromEngineVersion, teeBoxes } = body
      const version: CourseVersion = {
        id: state.nextId('version'),
        versionLabel: `1.${Math.max(0, ...course.versions.map(numberOf)) + 1}`,
        isActive: true,
        engineVersion,
        autoMigrated,
        migratedFromEngineVersion,
        platforms,
        fileName: nameOf(body.objectKey),
        fileSizeBytes: uploadedFile(state, body.objectKey).length,
        createdAt: new Date().toISOString(),
        hasSourceArchive: Boolean(body.sourceObjectKey),
        packageKeys,
        sourceKey: body.sourceObjectKey,
        teeBoxes,
      }
      course.versions.push(version)
      course.title = body.title
      return { course: { id: course.id, title: course.title } }
    },
    'GET /api/courses/:id/versions/:version/source-download': ({ state, params, address }) => {
      const { sourceKey } = findRow(
        findPublished(state, params.id).versions,
        params.version,
        'Version',
      )
      if (!sourceKey) throw notFound('Source archive')
      return { downloadUrl: uploadAddress(address, sourceKey) }
    },
    'GET /api/courses/upgrade-candidates': ({ state, query }) => {
      const targetEngine = query.get('engine') ?? requiredEngineGeneration
      const items = state.publishedCourses.flatMap(({ id, title, versions }) => {
        const version = versions.find(({ isActive }) => isActive)
        if (!version) return []
        const { engineVersion = null, hasSourceArchive } = version
        if (query.get('scope') !== 'all' && engineVersion === targetEngine) return []
        return [
          {
            courseId: id,
            courseTitle: title,
            versionId: version.id,
            versionNumber: numberOf(version),
            engineVersion,
            hasSourceArchive,
          },
        ]
      })
      return { targetEngine, items }
    },
  },
}
