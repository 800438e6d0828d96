/*
 * Lists the versions of one asset and lets the player make an older one current. The rows come
 * from the versions query. A button starts the mutation, which on success makes that query stale,
 * so the mark moves when the new answer arrives. Nothing is switched in advance.
 */
import type { CustomAsset } from '../../server/types/assets'
import { failureText } from '../frame/failure-text'
import { formatBytes } from '../frame/format-bytes'
import { ReadState } from '../frame/read-state'
import { Button } from '../kit/button'
import { useAssetVersions, useMakeVersionCurrent } from './asset-queries'
import styles from './asset-versions.module.css'
import { formatVersionDate } from './asset-words'

export function AssetVersions({ asset }: { asset: CustomAsset }) {
  const versions = useAssetVersions(asset.id, true)
  // One mutation serves all rows, so its pending state disables each button while a change is on
  // its way, and its error is shown once below the list.
  const change = useMakeVersionCurrent()
  // Asks for the data and not for an error: rows that were read once stay on screen when a later
  // read fails.
  if (!versions.data) return <ReadState read={versions} failed="The versions didn't load." />
  return (
    <>
      <ul className={styles.versions} aria-label={`Versions of ${asset.name}`}>
        {versions.data.map(({ id, version, createdAt, bytes, current }) => (
          <li key={id} className={styles.version}>
            <span>
              Version {version}
              <span className={styles.note}>
                {` · ${formatVersionDate(createdAt)} · ${formatBytes(bytes)}`}
              </span>
            </span>
            {current ? (
              <span className={styles.current}>Current</span>
            ) : (
              <Button
                size="sm"
                title={`Use version ${version} again: every course this asset stands on draws it`}
                disabled={change.isPending}
                onClick={() => change.mutate({ id: asset.id, versionId: id })}
              >
                Make current
              </Button>
            )}
          </li>
        ))}
      </ul>
      {change.error && (
        <p role="alert" className={styles.failure}>
          {failureText(change.error, 'That did not work.')}
        </p>
      )}
    </>
  )
}
