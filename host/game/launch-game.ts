import type { ChildProcess } from 'node:child_process'
import { existsSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { loginRefusedCode } from '../../bridge/server-unreachable'
import type {
  GameAccount,
  GameLaunchOptions,
  GameLaunchResult,
  LivePayload,
} from '../../bridge/types/game'
import { isFileNameComponent } from '../files/file-name-component'
import { resolveInside } from '../files/resolve-inside'
import type { HostContext } from '../host-context'
import { startDetached } from '../shell/system/start-detached'
import { gameFolder } from '../state/folders'
import { readInstalledManifest, readSyncProgressFile } from '../sync/install-folder'
import { setMode } from '../sync/place-file'
import { courseStateInGame, editRefusal, keepLastEdits, notePlayer } from './course-in-game'
import type { GameProcesses } from './game-processes'
import { requestGameHandoffCode } from './handoff-code'
import { launchArguments, windowsArgument } from './launch-arguments'
import {
  clearLiveFiles,
  clearLiveFolder,
  liveFileEndings,
  writeLiveLayout,
  writeLiveLook,
  writeLiveStudio,
  writeLiveSurfaces,
} from './live-files'
import {
  type GameSavedDir,
  gameChannel,
  gameUserFolder,
  programName,
  resolveGameSavedDir,
} from './saved-folder'

const textOptions = [
  'courseId',
  'directoryCourseId',
  'backDirectoryCourseId',
  'tournamentRoundId',
  'challengeRunId',
] as const satisfies (keyof GameLaunchOptions)[]

export async function launchGame(
  host: HostContext,
  options: GameLaunchOptions,
  accounts: GameAccount[],
  processes: GameProcesses,
): Promise<GameLaunchResult> {
  const { identity, buildConfig } = host
  for (const field of textOptions) {
    const value: unknown = options[field]
    if (value !== undefined && value !== null && typeof value !== 'string') {
      return refuse(`The game can't be started: ${field} is not a text`)
    }
  }
  const settings = await host.settings.getSettings()
  const gameDir = gameFolder(settings, host.userDataFolder)
  const ownExecutable = process.env.TESKGOLF_GAME_EXE?.trim()
  const found = ownExecutable
    ? existingProgram(ownExecutable)
    : await findInstalledProgram(host, gameDir)
  if ('error' in found) return refuse(found.error)
  const { executable } = found

  const { directoryCourseId } = options
  if (directoryCourseId && !isFileNameComponent(directoryCourseId)) {
    return refuse(`"${directoryCourseId}" is not a course id the game can be started with`)
  }
  const channel = gameChannel(host)
  const developsApi = buildConfig.releaseChannel === 'dev' || identity.agentName !== undefined
  const argumentsWith = (handoffCodes: string[]) =>
    launchArguments({
      options,
      settings,
      handoffCodes,
      apiUrl: developsApi ? buildConfig.apiBaseUrl : undefined,
      extraWords: identity.agentName ? process.env.TESKGOLF_GAME_ARGS : undefined,
      userDir:
        channel !== 'prod' && !ownExecutable
          ? gameUserFolder(programName(executable), channel, identity)
          : undefined,
    })
  const unquotable = argumentsWith([]).find(argument => argument.includes('"'))
  if (process.platform === 'win32' && unquotable) {
    return refuse(`The game can't be given ${unquotable}: it holds a double quote`)
  }

  const handoffs = await Promise.all(
    accounts.map(account => requestGameHandoffCode(account, buildConfig.apiBaseUrl)),
  )
  const codes = handoffs.flatMap(handoff => ('code' in handoff ? handoff.code : []))
  const [player] = accounts
  const [own] = handoffs
  if (own && 'error' in own) {
    // The game would open signed out, and the round count for nobody.
    if (own.isExpired) return { ...refuse(own.error), code: loginRefusedCode }
    // The game would take the next account for the player's, and the round might count for that one.
    if (codes.length > 0) return refuse(own.error)
  }
  const args = argumentsWith(codes)

  const saved = await resolveGameSavedDir(gameDir, host)
  const editedCourse = options.editMode ? directoryCourseId : undefined
  if (editedCourse) {
    const refusal = await editRefusal(saved, editedCourse, player, processes)
    if (refusal) return refuse(refusal)
    await keepLastEdits(saved, editedCourse, player)
    await clearLiveFiles(saved, editedCourse)
    if (player) await notePlayer(saved, editedCourse, player)
    const failure = options.live && (await writeLivePayload(saved, editedCourse, options.live))
    if (failure) return refuse(failure)
  } else {
    await clearClosedCourses(saved, processes).catch(() => {})
  }
  return startProgram(executable, args, child => {
    if (editedCourse) processes.watch(child, editedCourse)
  })
}

const refuse = (error: string): GameLaunchResult => ({ launched: false, error })

/** What a running game has open stays, and so do edits that no page has taken into a draft yet. */
const clearClosedCourses = (saved: GameSavedDir, processes: GameProcesses) =>
  clearLiveFolder(saved, async courseId => {
    const left = await courseStateInGame(saved, courseId, processes)
    const { edits, editsTaken, player, shapeNames } = liveFileEndings
    const ofEdits: string[] = [edits, editsTaken, player, shapeNames]
    return ending => left === 'open' || (left === 'edits' && ofEdits.includes(ending))
  })

type FoundProgram = { executable: string } | { error: string }

function existingProgram(executable: string): FoundProgram {
  return existsSync(executable)
    ? { executable: resolve(executable) }
    : { error: `TESKGOLF_GAME_EXE not found: ${executable}` }
}

async function findInstalledProgram({ jobs }: HostContext, gameDir: string): Promise<FoundProgram> {
  const manifest = await readInstalledManifest(gameDir)
  if (!manifest) return { error: 'Game not installed yet' }
  if (jobs.isRunning('gameSyncJob')) {
    return { error: 'The game is being updated. Start it once that is done.' }
  }
  // Its files are of two versions: it might start, and then lose somebody's round.
  if (await readSyncProgressFile(gameDir)) {
    return { error: "The game's last update didn't finish. Update it, then play." }
  }
  const { entrypoint } = manifest
  if (!entrypoint) return { error: 'Installed game manifest has no entrypoint' }
  // The manifest came over the network: it may start nothing but what was installed with it.
  const executable = resolveInside(gameDir, entrypoint)
  if (!executable || !existsSync(executable)) {
    return { error: `Game executable not found: ${entrypoint}` }
  }
  // A friend's copy may have come by way of an archive or a stick that keeps no permissions.
  await setMode(executable, manifest.files.find(({ path }) => path === entrypoint)?.mode)
  return { executable }
}

/** Answers the first failure. */
async function writeLivePayload(saved: GameSavedDir, courseId: string, live: LivePayload) {
  const { layoutJson, layoutShapes, layoutSvg, lookJson, studio } = live
  const results = await Promise.all([
    writeLiveLayout(saved, courseId, layoutJson),
    writeLiveSurfaces(saved, courseId, layoutShapes, layoutSvg),
    ...(lookJson ? [writeLiveLook(saved, courseId, lookJson)] : []),
    ...(studio ? [writeLiveStudio(saved, courseId, studio)] : []),
  ])
  return results.find(result => !result.ok)?.error
}

async function startProgram(
  executable: string,
  args: string[],
  onStart: (child: ChildProcess) => void,
): Promise<GameLaunchResult> {
  const windows = process.platform === 'win32'
  try {
    const options = {
      cwd: dirname(executable),
      ...(windows && { argv0: `"${executable}"`, windowsVerbatimArguments: true }),
    }
    await startDetached(executable, windows ? args.map(windowsArgument) : args, options, onStart)
    return { launched: true }
  } catch (error) {
    return refuse(`The game would not start: ${(error as Error).message}`)
  }
}
