import { useQuery, useQueryClient } from '@tanstack/react-query'
import type { DeepRoughLabelList, LabelStatus } from '../../../server/types/deep-rough-labels'
import { deepRoughLabelsApi } from '../../frame/api/server'
import { useSingleMutation } from '../../frame/use-single-mutation'

export const labelListKey = ['admin', 'deep-rough-labels']

export const useLabels = () =>
  useQuery({
    queryKey: labelListKey,
    queryFn: () => deepRoughLabelsApi.list(),
    staleTime: 60_000,
  })

export function useSetLabelStatus(courseId: string) {
  const cache = useQueryClient()
  return useSingleMutation({
    mutationFn: (status: LabelStatus) => deepRoughLabelsApi.setStatus(courseId, status),
    onSuccess({ label }) {
      cache.setQueryData<DeepRoughLabelList>(
        labelListKey,
        list =>
          list && {
            ...list,
            labels: list.labels.map(one => (one.courseId === label.courseId ? label : one)),
          },
      )
      // A list on its way may still hold the former status.
      if (cache.isFetching({ queryKey: labelListKey })) {
        void cache.invalidateQueries({ queryKey: labelListKey })
      }
    },
  })
}
