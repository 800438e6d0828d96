import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { Bridge } from '../../../bridge/operations'
import type {
  DownloadedSource,
  RecookCandidate,
  RecookMethod,
  RecookScan,
} from '../../../bridge/types/ue5'
import { readWithLogin, withLogin } from '../../frame/api-auth'
import { useAuth } from '../../frame/auth-provider'
import { failureText, showFailure } from '../../frame/failure-text'
import { showToast } from '../../kit/toast'
import { unexpectedError } from '../editor-job-ends'

/** The published courses as they were last looked at, and what is chosen among them since. */
export function useUpgradeScan(bridge: Bridge) {
  const [scan, setScan] = useState<RecookScan | null>(null)
  const [isScanning, setScanning] = useState(false)
  const [scanError, setScanError] = useState<string | null>(null)
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())
  const [methods, setMethods] = useState<Record<string, RecookMethod>>({})
  const [sources, setSources] = useState<Record<string, DownloadedSource>>({})
  const [downloading, setDownloading] = useState<ReadonlySet<string>>(new Set())
  const latestScan = useRef(0)

  async function look() {
    const own = ++latestScan.current
    setScanning(true)
    setScanError(null)
    try {
      const found = await readWithLogin(bridge.recookScan)
      // A later look knows better.
      if (own !== latestScan.current) return
      const { items } = found
      setScan(found)
      setSelected(new Set())
      setSources(
        Object.fromEntries(
          items.flatMap(({ courseId, downloadedSource }) =>
            downloadedSource ? [[courseId, downloadedSource]] : [],
          ),
        ),
      )
      setMethods(Object.fromEntries(items.map(item => [item.courseId, usualMethod(item)])))
    } catch (error) {
      if (own === latestScan.current) setScanError(failureText(error, unexpectedError))
    }
    if (own === latestScan.current) setScanning(false)
  }
  const login = useAuth().authState?.tokens.accessToken
  const lookAtLast = useEffectEvent(() => {
    if (!scan || scanError) void look()
  })
  useEffect(() => {
    // A new one may do what the last was refused.
    if (login) lookAtLast()
  }, [login])

  return {
    scan,
    isScanning,
    scanError,
    look,
    selected,
    select(courseId: string, isSelected: boolean) {
      const others = [...selected].filter(id => id !== courseId)
      setSelected(new Set(isSelected ? [...others, courseId] : others))
    },
    methodOf: (courseId: string): RecookMethod => methods[courseId] ?? 'pak',
    chooseMethod: (courseId: string, method: RecookMethod) =>
      setMethods(before => ({ ...before, [courseId]: method })),
    sources,
    downloading,

    async downloadSource({ courseId, versionId, engineVersion }: RecookCandidate) {
      if (downloading.has(courseId)) return
      setDownloading(before => new Set(before).add(courseId))
      try {
        const source = await withLogin(auth =>
          bridge.recookDownloadSource(auth, courseId, versionId, engineVersion),
        )
        setSources(before => ({ ...before, [courseId]: source }))
        const project = `the ${source.engineVersion ?? '?'} project`
        showToast(
          source.alreadyPresent
            ? `${source.plugin} is already in ${project} — left as is.`
            : `Downloaded ${source.plugin} into ${project}.`,
          'success',
        )
      } catch (error) {
        showFailure(error, unexpectedError)
      }
      setDownloading(before => new Set([...before].filter(id => id !== courseId)))
    },
  }
}

const usualMethod = ({ canAutoUpgrade }: RecookCandidate): RecookMethod =>
  canAutoUpgrade ? 'source' : 'pak'
