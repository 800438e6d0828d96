import { Navigate, useParams } from 'react-router'
import { guideAddress } from './guide-address'

const guideSteps = { details: 'club', osm: 'club', terrain: 'terrain', layout: 'layout' }

/** Leads an address of the earlier studio to its place in the guide. */
export default function StudioStepRedirect({ step }: { step?: keyof typeof guideSteps }) {
  const { directoryId = '' } = useParams()
  const to = directoryId === 'new' ? 'find' : step && guideSteps[step]
  return <Navigate to={guideAddress(directoryId, to)} replace />
}
