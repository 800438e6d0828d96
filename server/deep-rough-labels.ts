import { path } from './address'
import type { ServerClient } from './server-client'
import type {
  DeepRoughLabel,
  DeepRoughLabelList,
  DeepRoughLabelRecord,
  LabelStatus,
} from './types/deep-rough-labels'

export const deepRoughLabelsEndpoints = ({ signedIn }: ServerClient) => ({
  list: () => signedIn.get<DeepRoughLabelList>('/api/deep-rough-labels'),

  create: (record: DeepRoughLabelRecord) =>
    signedIn.post<{ created: boolean }>('/api/deep-rough-labels', record),

  setStatus: (id: string, status: LabelStatus) =>
    signedIn.patch<{ label: DeepRoughLabel }>(path`/api/deep-rough-labels/${id}`, { status }),
})
