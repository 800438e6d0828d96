import type { CustomAsset } from '../../server/types/assets'
import { failureText } from '../frame/failure-text'
import { formatBytes } from '../frame/format-bytes'
import { Button } from '../kit/button'
import { useAssetVersions, useMakeVersionCurrent } from './asset-queries'
import styles from './asset-versions.module.css'
import { formatVersionDate } from './asset-words'

export function AssetVersions({ asset }: { asset: CustomAsset }) {
  const versions = useAssetVersions(asset.id, true)
  const change = useMakeVersionCurrent()
  if (versions.isPending) return <p className={styles.note}>Loading…</p>
  if (!versions.data) {
    return (
      <p role="alert" className={styles.failure}>
        {failureText(versions.error, "The versions didn't load.")}
      </p>
    )
  }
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
