import { serverClient } from '../../../server/server-client'
import { authedRequest, optionalAuthRequest, publicRequest } from './request'

/** Sends with the login that is current when the request leaves. */
export const pageClient = serverClient({ authedRequest, optionalAuthRequest, publicRequest })
