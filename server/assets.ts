import { path, query } from './address'
import type { ServerClient } from './server-client'
import type {
  AssetKind,
  AssetList,
  AssetPlacement,
  AssetVersion,
  ConversionAllowance,
  CustomAsset,
  ModelUpload,
  ModelUploadSizes,
  StoredAsset,
  UploadSlot,
} from './types/assets'

const assets = '/api/assets'
const conversion = (courseId: string) => path`/api/directory/${courseId}/ue5-convert-assets`

export const assetsEndpoints = ({ signedIn }: ServerClient) => ({
  list: (kind: AssetKind = 'model') =>
    signedIn.get<AssetList>(assets + query({ kind: kind === 'model' ? null : kind })),

  presignImage: (bytes: number) =>
    signedIn.post<{ upload: UploadSlot }>(`${assets}/images/uploads`, { bytes }),

  completeImage: (record: { name: string; objectKey: string }) =>
    signedIn.post<StoredAsset>(`${assets}/images`, record),

  presign: (sizes: ModelUploadSizes) =>
    signedIn.post<{ upload: { glb: UploadSlot; thumbnail: UploadSlot } }>(
      `${assets}/uploads`,
      sizes,
    ),

  complete: (record: ModelUpload) => signedIn.post<StoredAsset>(assets, record),

  versions: (assetId: string) =>
    signedIn.get<{ items: AssetVersion[] }>(path`/api/assets/${assetId}/versions`),

  setCurrent: (assetId: string, versionId: string) =>
    signedIn.put<{ asset: CustomAsset }>(path`/api/assets/${assetId}/current`, { versionId }),

  rename: (assetId: string, name: string) =>
    signedIn.patch<{ asset: CustomAsset }>(path`/api/assets/${assetId}`, { name }),

  remove: (assetId: string) => signedIn.delete<void>(path`/api/assets/${assetId}`),

  resolve: (ids: string[]) =>
    signedIn.get<{ items: CustomAsset[] }>(`${assets}/resolve${query({ ids })}`),

  conversionStatus: (courseId: string) => signedIn.get<ConversionAllowance>(conversion(courseId)),

  placeConversion: (courseId: string, placements: AssetPlacement[]) =>
    signedIn.post<{ filed: number; skipped: number; drafted: number }>(
      `${conversion(courseId)}/placements`,
      { placements },
    ),
})
