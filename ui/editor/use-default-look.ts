import { useEffect } from 'react'
import { housePresetFor } from '../../course/catalogs/buildings/house-preset'
import { regionOfName } from '../../course/catalogs/trees/course-region'
import { treePresetMix } from '../../course/catalogs/trees/regional-planting-mixes'
import { useEditorState, useSplineEditor } from './editor-store'

/** A course that has no look of its own yet gets that of its region. */
export function useDefaultLook(courseLocation: string | undefined) {
  const { dispatch } = useSplineEditor()
  const { treePreset, treeMix, housePreset } = useEditorState(state => state.courseStyle)
  useEffect(() => {
    if (treePreset && treeMix) return
    const preset =
      typeof treePreset === 'string' && treePreset ? treePreset : regionOfName(courseLocation)
    dispatch({
      type: 'SET_COURSE_STYLE',
      style: { treePreset: preset, treeMix: treeMix || treePresetMix(preset) },
    })
  }, [dispatch, treePreset, treeMix, courseLocation])
  useEffect(() => {
    if (housePreset) return
    dispatch({ type: 'SET_COURSE_STYLE', style: { housePreset: housePresetFor(courseLocation) } })
  }, [dispatch, housePreset, courseLocation])
}
