/*
 * Lists and creates labels and changes their status, all through the signed-in client; a status
 * change puts the id in the address and only the status in the body.
 */
import { path } from './address'
import { signedIn } from './signed-in'
import type {
  DeepRoughLabel,
  DeepRoughLabelList,
  DeepRoughLabelRecord,
  LabelStatus,
} from './types/deep-rough-labels'

export const deepRoughLabelsApi = {
  list: () => signedIn.get<DeepRoughLabelList>('/api/deep-rough-labels'),

  create: (record: DeepRoughLabelRecord) =>
    signedIn.post<{ created: boolean }>('/api/deep-rough-labels', record),

  setStatus: (id: string, status: LabelStatus) =>
    signedIn.patch<{ label: DeepRoughLabel }>(path`/api/deep-rough-labels/${id}`, { status }),
}
