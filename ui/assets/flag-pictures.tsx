/*
 * Shows a player's flag pictures with their count, and uploads another one picked from disk. One
 * query feeds the count and the grid, while one mutation drives the button's label, its disabled
 * state and the list of refusal reasons. The visible button only forwards its click to a hidden
 * file input, whose change event starts the upload.
 */
import { useRef } from 'react'
import { ReadState } from '../frame/read-state'
import { Button } from '../kit/button'
import { AssetCard } from './asset-card'
import cardStyles from './asset-card.module.css'
import { useImageAssets, useUploadImageAsset } from './asset-queries'
import styles from './my-assets-page.module.css'
import { ReasonList } from './reason-list'

/** The logos that a player's courses fly on their pin flags. */
export function FlagPictures() {
  const pictures = useImageAssets()
  const upload = useUploadImageAsset()
  const picker = useRef<HTMLInputElement>(null)
  // Both are undefined before the first answer, so the count stays away and ReadState takes the
  // place of the grid. An empty array is a different case, which gets the note about no pictures.
  const { items, usage } = pictures.data ?? {}

  return (
    <section className={styles.section} aria-label="Your pictures">
      <header className={styles.sectionHeader}>
        <div>
          <h2>Pictures</h2>
          <p className={styles.note}>
            Logos for your courses' pin flags: a PNG of at most 1024 pixels a side and 2 MB. Pick
            one on a course's Style step in Greenloft.
          </p>
          {usage && (
            <p className={styles.note} title="How many pictures you have">
              {`${usage.count} of ${usage.maxCount}`}
            </p>
          )}
        </div>
        <Button
          title="Pick a PNG picture (at most 1024 pixels a side) to use as a pin flag logo"
          disabled={upload.isPending}
          onClick={() => picker.current?.click()}
        >
          {upload.isPending ? 'Uploading…' : 'Add picture'}
        </Button>
        <input
          ref={picker}
          type="file"
          accept="image/png"
          aria-label="Picture file"
          hidden
          onChange={event => {
            const [file] = event.target.files ?? []
            if (file) upload.mutate(file)
            // An input fires no change event for the file it already holds, so without this reset
            // the same picture couldn't be tried again after a refusal.
            event.target.value = ''
          }}
        />
      </header>
      {upload.isError && <ReasonList label="Why the picture was refused" error={upload.error} />}
      {!items && <ReadState read={pictures} failed="Your pictures didn't load." />}
      {items?.length === 0 && (
        <p className={styles.note}>
          No pictures yet. Add a PNG logo to fly it on your courses' flags.
        </p>
      )}
      {items && items.length > 0 && (
        <ul className={cardStyles.grid} aria-label="Pictures">
          {items.map(asset => (
            <AssetCard key={asset.id} asset={asset} />
          ))}
        </ul>
      )}
    </section>
  )
}
