import type { GameLaunchOptions } from '../../bridge/types/game'
import type { LauncherSettings } from '../../bridge/types/settings'

const positionLifetimeMs = 30 * 24 * 60 * 60 * 1000

export interface LaunchArguments {
  options: GameLaunchOptions
  settings: LauncherSettings
  /** The server the game talks to, when it isn't the one built into it. */
  apiUrl?: string | undefined
  extraWords?: string | undefined
  userDir?: string | undefined
  handoffCodes: string[]
}

export function launchArguments(launch: LaunchArguments): string[] {
  const { options, apiUrl, userDir, extraWords = '' } = launch
  const { directoryCourseId, editMode, viewOnly } = options
  const given = (name: string, value: string | undefined) => (value ? [`-${name}=${value}`] : [])
  const directoryEdit = Boolean(editMode && directoryCourseId)
  return [
    ...given('TeskGolfApiUrl', apiUrl),
    ...extraWords.split(/\s+/).filter(Boolean),
    ...given('UserDir', userDir),
    ...given('tgnear', recentKnownPosition(launch.settings)),
    ...given('tgcourse', options.courseId),
    ...given('tgdirectory', directoryCourseId),
    ...given('tgdirectoryback', directoryCourseId && options.backDirectoryCourseId),
    ...(directoryEdit ? ['-tgedit'] : []),
    ...(directoryEdit && viewOnly ? ['-tgview'] : []),
    ...given('tgtournament', options.tournamentRoundId),
    ...given('tgchallenge', options.challengeRunId),
    ...given('tgauthcodes', launch.handoffCodes.join(',')),
  ]
}

function recentKnownPosition(settings: LauncherSettings): string | undefined {
  const { lastKnownLat: lat, lastKnownLon: lon, lastKnownAt: at } = settings
  if (typeof lat !== 'number' || typeof lon !== 'number') return undefined
  const age = Date.now() - Date.parse(at ?? '')
  return age < positionLifetimeMs ? `${lat},${lon}` : undefined
}

/**
 * The game splits its command line itself and wants only the value after "=" quoted, which
 * the usual quoting of whole arguments would break.
 */
export function windowsArgument(argument: string): string {
  if (!/\s/.test(argument)) return argument
  const valueStart = argument.indexOf('=') + 1
  return `${argument.slice(0, valueStart)}"${argument.slice(valueStart)}"`
}
