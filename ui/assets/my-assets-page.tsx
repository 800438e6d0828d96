/*
 * Shows the player's library of models, the ways to add to it, and the flag pictures below. Picked
 * files are read into an ImportSource, and the import dialog is open for as long as one is set.
 * The library query feeds both the usage line in the header and the grid. The Blender card appears
 * only where there is a bridge.
 */
import { useRef, useState } from 'react'
import { getBridge } from '../frame/bridge'
import { failureText } from '../frame/failure-text'
import { formatBytes } from '../frame/format-bytes'
import { Page } from '../frame/page'
import { ReadState } from '../frame/read-state'
import { Button } from '../kit/button'
import { PageHeader } from '../kit/page-header'
import { showToast } from '../kit/toast'
import { AssetCard } from './asset-card'
import cardStyles from './asset-card.module.css'
import { AssetImportDialog } from './asset-import-dialog'
import { useMyAssets } from './asset-queries'
import { FlagPictures } from './flag-pictures'
import { FromBlender } from './from-blender'
import { type ImportSource, modelFileTypes, readImportSource } from './import-source'
import styles from './my-assets-page.module.css'

export default function MyAssetsPage() {
  // Until this is fetched, the flag pictures are mounted but hidden, so their own query can
  // already run meanwhile.
  const library = useMyAssets()
  const picker = useRef<HTMLInputElement>(null)
  // Null means no dialog. The dialog's key is made of the file count and the name, so a source
  // that differs in either gets a freshly mounted dialog.
  const [source, setSource] = useState<ImportSource | null>(null)
  // Numbers the picks. It is a ref because open has to see the current number after its await,
  // where state would still have the value of its own render.
  const picks = useRef(0)
  const { items, usage } = library.data ?? {}

  async function open(files: File[]) {
    // Suppose pick 1 is large and pick 2 small: pick 2 is read first and opens, and when pick 1 is
    // done, 1 no longer equals 2 and its files are dropped.
    const pick = ++picks.current
    try {
      const read = await readImportSource(files)
      // Large files take a while, and the player may have picked others since.
      if (pick === picks.current) setSource(read)
    } catch (error) {
      // A failed read leaves the source as it was, so a dialog that is already open stays.
      showToast(failureText(error, "The files couldn't be read."))
    }
  }

  return (
    <Page>
      <PageHeader
        title="My Assets"
        description={
          <>
            Your own models, to place on courses in the game's course editor. glTF (.glb) works
            best; FBX, OBJ and DAE are converted as well as they can be.
            {(usage || library.isPending) && (
              <span className={styles.usage} title="How full your library is">
                {usage &&
                  `${usage.count} of ${usage.maxCount} · ${formatBytes(usage.bytes)} of ${formatBytes(usage.maxBytes)}`}
              </span>
            )}
          </>
        }
        actions={
          <Button
            variant="primary"
            title="Pick a model file (and any textures or .bin files it needs beside it)"
            onClick={() => picker.current?.click()}
          >
            Add asset
          </Button>
        }
      />
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        accept={modelFileTypes}
        aria-label="Model files"
        onChange={event => {
          // Copied into an array first, because resetting the input empties its own list.
          const files = [...(event.target.files ?? [])]
          // Picking the very same files again is then a change, too.
          event.target.value = ''
          if (files.length > 0) void open(files)
        }}
      />
      {source && (
        <AssetImportDialog
          key={`${source.files.length} ${source.name}`}
          source={source}
          onClose={() => setSource(null)}
        />
      )}
      {getBridge() && <FromBlender />}
      <section className={styles.section} aria-label="Your library">
        {!items && <ReadState read={library} failed="Your library didn't load." />}
        {items?.length === 0 && (
          <p className={styles.note}>Your library is empty. Add a model to place it on courses.</p>
        )}
        {items && items.length > 0 && (
          <ul className={cardStyles.grid}>
            {items.map(asset => (
              <AssetCard key={asset.id} asset={asset} />
            ))}
          </ul>
        )}
      </section>
      {/* The library would push them away under the hand. */}
      <div hidden={!library.isFetched}>
        <FlagPictures />
      </div>
    </Page>
  )
}
