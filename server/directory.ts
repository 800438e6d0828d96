import type { HoleRouting } from '../course/sources/golf/golf-shape'
import { filled, path, query } from './address'
import type { RequestOptions, ServerClient } from './server-client'
import { readImport, readTerrainBuild } from './terrain-records'
import type { CourseImageryRecord } from './types/course-imagery'
import type {
  City,
  CityRecord,
  ClubCourse,
  ClubListing,
  CourseGeometry,
  DirectoryElevation,
  DirectorySearchReply,
  ElevationDatasetRecord,
  ElevationSourceGroup,
  Footprint,
  FoundCity,
  FoundPlace,
  GroundTile,
  GroundTileRecord,
  GroundTiles,
  NinesToPlay,
  OsmFreshness,
  Region,
  SearchFilters,
  TerrainBuildRecord,
  UserCourse,
  WaterEdges,
  WaterEdgesRecord,
} from './types/directory'
import type {
  CanopyOffset,
  CapturedShapes,
  ChangesetRecord,
  ChangesetReply,
  DirectoryCourse,
  DraftSaved,
  EditableCard,
  EditorDraftPatch,
  EditorDraftRecord,
  EditorDraftReply,
  EditorRecord,
  FootprintViewRecord,
  FootprintViewState,
  Provenance,
  ReferenceImageRecord,
  ReferenceImageUpload,
  StoredGroundBlock,
} from './types/directory-course'
import type {
  ClubMergePreview,
  ClubMergeRecord,
  ClubMergeResult,
  MergePreview,
  MergeRecord,
  MergeResult,
} from './types/directory-merges'
import type {
  ConvertedState,
  DesignDrawing,
  DesignVersions,
  JoinPreview,
  WorldMap,
} from './types/directory-ue5'
import type { CanvasPlan, LatLon } from './types/place'
import type { BegunTerrainBuild, NewTerrainBuild, TerrainBuildEnd } from './types/terrain-builds'

const directory = '/api/directory'
const course = (directoryId: string) => path`/api/directory/${directoryId}`
const footprint = (directoryId: string) => path`/api/terrain/courses/${directoryId}`

type SaveOptions = Pick<RequestOptions, 'keepalive'>

/** The back nine's id, where two nines are played as one course. */
type Back = string | null | undefined
const withBack = (back: Back) => query({ back: back || null })

// Pages wait for what is built there, and have a way of their own to ask.
export const holeLayoutAddress = (directoryId: string, back?: Back) =>
  `${course(directoryId)}/hole-layout${withBack(back)}`
export const runtimePackageAddress = (directoryId: string, back?: Back) =>
  `${course(directoryId)}/runtime-package${withBack(back)}`
export const buildEventsAddress = (courses: string[]) =>
  `${directory}/builds/events${query({ courses })}`

const planValues = (plan?: CanvasPlan | null) =>
  plan && {
    centerLat: plan.center.lat,
    centerLon: plan.center.lon,
    innerMeters: plan.innerMeters,
    outerMeters: plan.outerMeters,
  }

export const directoryEndpoints = ({ authedRequest, putOrDelete, signedIn }: ServerClient) => ({
  getGroundBlocks: (directoryId: string) =>
    signedIn.get<{ blocks: StoredGroundBlock[] }>(`${course(directoryId)}/ground-blocks`),

  getHoleRoutings: (directoryId: string) =>
    signedIn.get<{ items: HoleRouting[] }>(`${course(directoryId)}/hole-routings`),

  importElevation: (directoryId: string, record: ElevationDatasetRecord) =>
    signedIn.post<ElevationSourceGroup>(`${course(directoryId)}/elevation/datasets`, record),

  clubsForCourse: (directoryId: string, q?: string) =>
    signedIn.get<{ items: ClubListing[] }>(
      `${course(directoryId)}/clubs${query({ q: q || null })}`,
    ),

  getElevation: async (
    directoryId: string,
    { back, refresh, plan }: { back?: Back; refresh?: boolean; plan?: CanvasPlan | null } = {},
  ) => {
    const answer = await signedIn.get<DirectoryElevation>(
      `${course(directoryId)}/elevation${query({
        back: back || null,
        refresh: refresh ? 1 : null,
        ...planValues(plan),
      })}`,
    )
    const groups = answer.groups.map(group =>
      group.source === 'import' ? readImport(group) : group,
    )
    return { ...answer, groups }
  },

  search: (
    name: string,
    limit = 10,
    filters: SearchFilters = {},
    { signal }: { signal?: AbortSignal } = {},
  ) =>
    signedIn.get<DirectorySearchReply>(
      `${directory}/search${query({ name, limit, ...filled(filters) })}`,
      signal,
    ),

  createCourse: (record: object) => signedIn.post(`${directory}/courses`, record),

  listCountries: () => signedIn.get<{ items: Region[] }>(`${directory}/regions`),

  listStates: (country: string) =>
    signedIn.get<{ items: Region[] }>(directory + path`/regions/${country}`),

  here: () => signedIn.get<{ position?: LatLon | null }>(`${directory}/regions/here`),

  getCourseCanvas: (directoryId: string) =>
    signedIn.get<Footprint>(`${course(directoryId)}/canvas`),

  searchPlaces: (q: string, near?: LatLon | null) =>
    signedIn.get<{ places: FoundPlace[] }>(
      `${directory}/geocode/search${query({ q, lat: near?.lat, lon: near?.lon })}`,
    ),

  listCities: (country: string, { state, q }: { state?: string | null; q?: string } = {}) =>
    signedIn.get<{ items: City[] }>(
      directory + path`/regions/${country}/cities` + query({ state: state || null, q: q || null }),
    ),

  searchCities: (q: string, { country }: { country?: string | null } = {}) =>
    signedIn.get<{ items: FoundCity[] }>(
      `${directory}/regions/cities${query({ q, country: country || null })}`,
    ),

  createCity: (country: string, record: CityRecord) =>
    signedIn.post<{ city: { id: string; name: string } }>(
      directory + path`/regions/${country}/cities`,
      record,
    ),

  setFavourite: (directoryId: string, on: boolean) =>
    putOrDelete(`${course(directoryId)}/favourite`, on),

  ninesToPlay: (directoryId: string) =>
    signedIn.get<NinesToPlay>(`${course(directoryId)}/nines-to-play`),

  getUserCourses: (directoryId: string, back?: Back) =>
    signedIn.get<{ items: UserCourse[] }>(`${course(directoryId)}/user-courses${withBack(back)}`),

  getGeometry: (directoryId: string, back?: Back) =>
    signedIn.get<CourseGeometry>(`${course(directoryId)}/geometry${withBack(back)}`),

  getGroundTiles: (directoryId: string) =>
    signedIn.get<GroundTiles>(`${course(directoryId)}/ground-tiles`),

  contributeGroundTile: ({ level, y, x }: GroundTile, record: GroundTileRecord) =>
    signedIn.post(directory + path`/ground-tiles/${level}/${y}/${x}`, record),

  getWaterEdges: (directoryId: string) =>
    signedIn.get<WaterEdges>(`${course(directoryId)}/water-edges`),

  contributeWaterEdges: (directoryId: string, record: WaterEdgesRecord) =>
    signedIn.post(`${course(directoryId)}/water-edges`, record),

  getCourse: (directoryId: string, back?: Back, signal?: AbortSignal) =>
    signedIn.get<DirectoryCourse>(`${course(directoryId)}/course${withBack(back)}`, signal),

  getClubCourses: (directoryId: string) =>
    signedIn.get<{ courses: ClubCourse[] }>(`${course(directoryId)}/club-courses`),

  getOsmFreshness: (directoryId: string) =>
    signedIn.get<OsmFreshness>(`${course(directoryId)}/osm-freshness`),

  getEditableCard: (directoryId: string) =>
    signedIn.get<EditableCard>(`${course(directoryId)}/editable-card`),

  getEditor: (directoryId: string) =>
    signedIn.get<EditorRecord>(`${course(directoryId)}/editor${query({ live: 'none' })}`),

  /** `box` is the text of minLon, minLat, maxLon and maxLat joined by commas. */
  getShapes: (directoryId: string, box: string) =>
    signedIn.get<CapturedShapes>(`${course(directoryId)}/shapes${query({ box })}`),

  /** The same unread: it has megabytes. */
  getShapesBlob: (directoryId: string, box: string) =>
    authedRequest<Blob>(`${course(directoryId)}/shapes${query({ box })}`, { asBlob: true }),

  referenceImageUpload: (directoryId: string, record: ReferenceImageRecord) =>
    signedIn.post<ReferenceImageUpload>(`${course(directoryId)}/editor/images`, record),

  canopyOffset: (directoryId: string) =>
    signedIn.get<CanopyOffset>(`${course(directoryId)}/editor/canopy-offset`),

  referenceImageUrl: (directoryId: string, key: string) =>
    signedIn.get<{ url: string }>(`${course(directoryId)}/editor/images${query({ key })}`),

  getEditorDraft: (directoryId: string) =>
    authedRequest<EditorDraftReply>(`${course(directoryId)}/editor/draft`, { cache: 'no-store' }),

  saveEditorDraft: (directoryId: string, body: EditorDraftRecord, options?: SaveOptions) =>
    authedRequest<DraftSaved>(`${course(directoryId)}/editor/draft`, {
      method: 'PUT',
      body,
      ...options,
    }),

  patchEditorDraft: (directoryId: string, body: EditorDraftPatch, options?: SaveOptions) =>
    authedRequest<DraftSaved>(`${course(directoryId)}/editor/draft`, {
      method: 'PATCH',
      body,
      ...options,
    }),

  /** Sent again with the same publish id, a changeset is taken once only. */
  submitChangeset: (directoryId: string, changeset: ChangesetRecord, publishId?: string) =>
    authedRequest<ChangesetReply>(`${course(directoryId)}/changesets`, {
      method: 'POST',
      body: changeset,
      publishId,
    }),

  ue5JoinPreview: (directoryId: string, into?: string | null, whole = false) =>
    signedIn.get<JoinPreview>(
      `${course(directoryId)}/ue5-join${query({ into: into || null, whole: whole ? 1 : null })}`,
    ),

  ue5Join: (directoryId: string, into?: string | null, whole = false) =>
    signedIn.post<{ into: string }>(`${course(directoryId)}/ue5-join`, {
      ...(into && { into }),
      ...(whole && { whole }),
    }),

  ue5Versions: (directoryId: string) =>
    signedIn.get<DesignVersions>(`${course(directoryId)}/ue5-versions`),

  ue5RealWorldMap: (directoryId: string) =>
    signedIn.get<{ map: WorldMap }>(`${course(directoryId)}/ue5-world`),

  ue5VersionPreview: (directoryId: string, version: number) =>
    signedIn.get<DesignDrawing>(
      path`/api/directory/${directoryId}/ue5-versions/${version}/preview`,
    ),

  ue5StartFrom: (directoryId: string, version: number) =>
    signedIn.post(`${course(directoryId)}/ue5-start-from`, { version }),

  ue5Keep: (directoryId: string) =>
    signedIn.post<{ id: string }>(`${course(directoryId)}/ue5-keep`, {}),

  ue5Converted: (directoryId: string) =>
    signedIn.get<ConvertedState>(`${course(directoryId)}/ue5-converted`),

  ue5DeleteOriginal: (directoryId: string) =>
    signedIn.post<{ into: string }>(`${course(directoryId)}/ue5-delete-original`),

  mergeDuplicates: (record: MergeRecord) =>
    signedIn.post<MergeResult>(`${directory}/merges`, record),

  previewMerge: (ids: string[]) =>
    signedIn.get<MergePreview>(`${directory}/merges/preview${query({ ids })}`),

  mergeClubs: (record: ClubMergeRecord) =>
    signedIn.post<ClubMergeResult>(`${directory}/merges/clubs`, record),

  previewClubMerge: (ids: string[]) =>
    signedIn.get<ClubMergePreview>(`${directory}/merges/clubs/preview${query({ ids })}`),

  getProvenance: (directoryId: string, back?: Back) =>
    signedIn.get<Provenance>(`${course(directoryId)}/provenance${withBack(back)}`),

  getTerrainBuild: async (
    directoryId: string,
    datasetKey?: string | null,
    plan?: CanvasPlan | null,
    signal?: AbortSignal,
  ) => {
    const { build } = await signedIn.get<{ build: TerrainBuildRecord | null }>(
      `${course(directoryId)}/terrain-build${query({
        datasetKey: datasetKey || null,
        ...planValues(plan),
      })}`,
      signal,
    )
    return { build: build && readTerrainBuild(build) }
  },

  beginTerrainBuild: (directoryId: string, record: NewTerrainBuild) =>
    signedIn.post<BegunTerrainBuild>(`${course(directoryId)}/terrain-builds`, record),

  completeTerrainBuild: (directoryId: string, buildId: string, record: TerrainBuildEnd) =>
    signedIn.post<{ build: unknown }>(
      path`/api/directory/${directoryId}/terrain-builds/${buildId}/complete`,
      record,
    ),

  /** Refused with status 404 while the course has none. */
  getCourseImagery: (directoryId: string) =>
    signedIn.get<CourseImageryRecord>(`${footprint(directoryId)}/imagery`),

  fetchCourseImagery: (directoryId: string, back?: Back) =>
    signedIn.post(`${footprint(directoryId)}/imagery${withBack(back)}`),

  getFootprintView: (directoryId: string, signal?: AbortSignal) =>
    signedIn.get<FootprintViewState>(`${footprint(directoryId)}/view`, signal),

  storeFootprintView: (directoryId: string, record: FootprintViewRecord) =>
    signedIn.post<FootprintViewState>(`${footprint(directoryId)}/view`, record),
})
