/*
 * Tells the player where exports from Blender go, and lists the recent uploads and the files in
 * the inbox. The inbox query gives the files, while progress and latest outcomes are read from two
 * shared stores that this card never writes. A file with a failure gets Retry and Dismiss, which
 * hand its name to a mutation each. FileState puts the state of a file into one line, with a bar
 * while it uploads.
 */
import type { AssetInboxItem } from '../../bridge/types/assets'
import { useAuth } from '../frame/auth-provider'
import { formatBytes } from '../frame/format-bytes'
import { Button } from '../kit/button'
import { Card } from '../kit/card'
import { Progress } from '../kit/progress'
import { onFirstClick } from '../kit/second-click'
import { useAssetInbox, useDismissInboxFile, useRetryInboxFile } from './asset-queries'
import { BlenderAddonPanel } from './blender-addon-panel'
import styles from './from-blender.module.css'
import { useAssetInboxProgress, useRecentAssetUploads } from './upload-outcomes'

export function FromBlender() {
  // Undefined until the inbox has been read; the folder and the file list are left out until then,
  // and the rest of the card shows.
  const { data: inbox } = useAssetInbox()
  const player = useAuth().authState?.user.id
  // The store holds outcomes for whichever library they went to, so those of another account are
  // dropped here. With nobody signed in, player is undefined and matches no outcome.
  const recent = useRecentAssetUploads().filter(({ userId }) => userId === player)
  // One mutation serves all rows, so a pending retry disables Retry on every failed file.
  // Dismissals share theirs in the same way.
  const retry = useRetryInboxFile()
  const dismissal = useDismissInboxFile()
  return (
    <Card title="From Blender">
      <p className={styles.words}>
        The TeskGolf add-on's <em>Send to TeskGolf</em> puts its export here
        {inbox && (
          <>
            {' ('}
            <span className={styles.folder}>{inbox.folder}</span>)
          </>
        )}
        , and the launcher uploads it to your library by itself, with the name and surfaces you gave
        it in Blender. Anything sent while the launcher was closed is uploaded when it next starts.
      </p>
      <BlenderAddonPanel />
      {recent.length > 0 && (
        <ul className={styles.recent} aria-live="polite" aria-label="Uploaded from Blender">
          {recent.map(({ file, asset, text }) => (
            <li key={file}>
              {asset}: {text}
            </li>
          ))}
        </ul>
      )}
      {inbox && inbox.items.length > 0 && (
        <ul className={styles.files} aria-label="Sent from Blender">
          {inbox.items.map(item => (
            <li key={item.name} className={styles.file}>
              <div className={styles.row}>
                <span className={styles.name}>
                  {item.name}
                  <span className={styles.size}>{` · ${formatBytes(item.bytes)}`}</span>
                </span>
                {item.failure && (
                  <span className={styles.actions}>
                    <Button
                      size="sm"
                      title="Convert and upload it again (after fixing it in Blender and sending it again, or as it is)"
                      disabled={retry.isPending}
                      onClick={() => retry.mutate(item.name)}
                    >
                      Retry
                    </Button>
                    <Button
                      size="sm"
                      title="Take it out of the folder without uploading it"
                      disabled={dismissal.isPending}
                      onClick={onFirstClick(() => dismissal.mutate(item.name))}
                    >
                      Dismiss
                    </Button>
                  </span>
                )}
              </div>
              <FileState item={item} />
            </li>
          ))}
        </ul>
      )}
    </Card>
  )
}

/**
 * The order of the checks matters: a failure wins over progress, and progress wins over the two
 * waiting texts.
 */
function FileState({ item: { name, failure, ready } }: { item: AssetInboxItem }) {
  // Progress and inbox share nothing but the file name, so that is what joins them. A fraction of
  // 0.426 shows as 43 percent.
  const underWay = useAssetInboxProgress().find(one => one.name === name)
  if (failure) return <p className={styles.failure}>{`It couldn't be uploaded: ${failure}`}</p>
  if (underWay) {
    return (
      <>
        <p className={styles.state}>{`Uploading from Blender: ${underWay.step}…`}</p>
        <Progress thin label={`Uploading ${name}`} percent={Math.round(underWay.fraction * 100)} />
      </>
    )
  }
  return <p className={styles.state}>{ready ? 'Waiting to upload' : 'Arriving…'}</p>
}
