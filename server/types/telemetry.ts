/** What launcher, pages and game tell of their use, and what administrators read of it. */

export type TelemetryEvent = {
  id: string
  at: string
  name: string
  target?: string
  value?: number
}

/** Memory figures are megabytes. */

type PlayMemory = {
  memMbP50: number | null
  memMbP90: number | null
  memMbMax: number | null
  headroomMbMin: number | null
  systemFreeMbMin: number | null
  gpuMbP90: number | null
}

type CourseName = { courseId: string; name: string | null; source?: string | null }

export type PerformanceRow = PlayMemory & {
  appVersion: string
  installs: number
  fps: number
  fps1PctLow: number
  gpuMs: number | null
  hitchesPerMinute: number
}

export type MemorySetupRow = PlayMemory &
  CourseName & {
    os: string
    shaderModel: string
    /** Index of a graphics preset; null or negative for a custom setup. */
    scalability: number | null
    samples: number
    installs: number
  }

export type CourseBuildRow = {
  builds: number
  installs: number
  peakMbP50: number | null
  peakMbP90: number | null
  peakMbMax: number | null
  retainedMbP50: number | null
  headroomMbMin: number | null
  systemFreeMbMin: number | null
  gpuMbP50: number | null
  secondsP50: number | null
  uncleanSessions: number
}

type InstallShare = { value: string; installs: number }

export type InsightMatch = {
  matchId: string
  courseName: string | null
  startedAt: string
  playerCount: number
  machines: number
  players: {
    roundId: string
    displayName: string | null
    profileId: string | null
    isHost: boolean
    holesPlayed: number
    /** Null while the round is in play. */
    endState: string | null
  }[]
}

export type TelemetryInsights = {
  days: number
  summary: {
    dau: number
    wau: number
    activeInstalls: number
    newInstalls: number
    signedInInstalls: number
    gameSessions: number
    medianSessionMinutes: number | null
    crashedSessions: number
    launcherInstalls: number
    webVisitors: number
  }
  /** A day without use may be missing. */
  daily: { day: string; installs: number; signedIn: number; sessions: number }[]
  rounds: {
    playerRounds: number
    matches: number
    completed: number
    abandoned: number
    solo: number
    hotSeat: number
    online: number
    avgHolesPlayed: number
  }
  topCourses: {
    key: string
    name: string | null
    source: string | null
    playerRounds: number
    installs: number
    completed: number
  }[]
  matches: InsightMatch[]
  launchMonitors: {
    device: string
    installs: number
    sessions: number
    shots: number
    viaShk: number
  }[]
  hardware: {
    gpus: InstallShare[]
    ramBuckets: InstallShare[]
    shaderModels: InstallShare[]
    upscalers: InstallShare[]
    operatingSystems: InstallShare[]
  }
  versions: {
    app: string
    appVersion: string
    installs: number
    sessions: number
    crashes: number
    unclean: number
  }[]
  launcherStartup: {
    os: string
    displayServer: string | null
    sessions: number
    shown: number
    used: number
    medianMsToShow: number | null
  }[]
  launcherActions: { name: string; count: number; failed: number; medianMs: number | null }[]
  pages: { app: string; route: string; views: number }[]
  acquisition: {
    daily: { day: string; newVisitors: number; downloads: number; newLaunchers: number }[]
    bySource: {
      source: string
      medium: string | null
      campaign: string | null
      content: string | null
      visitors: number
      mobile: number
      engaged: number
      downloaded: number
      signedIn: number
      playing: number
    }[]
  }
  settings: { key: string; value: string; installs: number }[]
  performance: {
    byVersion: PerformanceRow[]
    byCourse: (PerformanceRow & CourseName)[]
    byGpu: (PerformanceRow & { gpuName: string })[]
    memoryBySetup: MemorySetupRow[]
  }
  courseMemory: {
    byPlatform: (CourseBuildRow & { os: string; shaderModel: string })[]
    byCourse: (CourseBuildRow & CourseName)[]
    byGpu: (CourseBuildRow & { gpuName: string })[]
  }
}

export type LogIdKey = 'roundId' | 'matchId' | 'sessionId' | 'installId' | 'courseId' | 'shkDevice'

export type LogSearch = Partial<Record<LogIdKey, string>> & {
  minLevel?: string
  text?: string
  app?: string
  job?: string
  hideTesting?: boolean
  limit?: number
  around?: string
  minutes?: number
  from?: string
}

export type LogLine = {
  time: string
  app: string
  job?: string
  channel?: string
  level: string
  category?: string
  message: string
  sessionId?: string
  installId?: string
  matchId?: string
}

export type LogSearchReply = { lines: LogLine[]; start: string; end: string }
