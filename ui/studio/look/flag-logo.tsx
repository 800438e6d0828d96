import { useRef, useState } from 'react'
import { assetIdOf, assetRefOf, pinFlagRanges } from '../../../course/catalogs/look/pin-flag-look'
import { useImageAssets, useResolvedAssets, useUploadImageAsset } from '../../assets/asset-queries'
import { uploadErrorReasons } from '../../assets/upload-outcomes'
import { Button } from '../../kit/button'
import { LogoChooser } from './logo-chooser'
import { LookSlider } from './look-slider'
import styles from './whole-course-look-panel.module.css'

type FlagLogoProps = {
  /** Empty without a logo. */
  value: string
  size: number
  onSet(value: string): void
  onSize(size: number): void
}

export function FlagLogo({ value, size, onSet, onSize }: FlagLogoProps) {
  const [isChoosing, setChoosing] = useState(false)
  const picker = useRef<HTMLInputElement>(null)
  const upload = useUploadImageAsset()
  const logo = useLogoAsset(assetIdOf(value))
  const words =
    logo?.name ?? (value ? 'The course has a logo on its flags.' : 'No logo on the flags')
  const latestChoice = useRef<unknown>(null)
  const choose = (next: string) => {
    latestChoice.current = next
    onSet(next)
  }
  const print = async (file: File) => {
    latestChoice.current = file
    // Also when the step is left meanwhile, unlike what `mutate` is told to do.
    const asset = await upload.mutateAsync(file).catch(() => null)
    if (asset && latestChoice.current === file) onSet(assetRefOf(asset.id))
  }
  return (
    <div className={styles.whole}>
      <div className={styles.logo}>
        {logo?.thumbnailUrl ? (
          <img
            className={styles.logoPicture}
            src={logo.thumbnailUrl}
            alt={`The flag's logo: ${logo.name}`}
          />
        ) : (
          <span className={styles.logoPicture} data-empty="" aria-hidden="true" />
        )}
        <p>{words}</p>
        <div className={styles.buttons}>
          <Button
            size="sm"
            title="Upload a PNG of at most 1024 pixels a side into My Assets and print it on every flag"
            disabled={upload.isPending}
            onClick={() => picker.current?.click()}
          >
            {upload.isPending ? 'Uploading…' : 'Upload a new logo'}
          </Button>
          <Button
            size="sm"
            title="Pick one of the pictures in your My Assets for the flags"
            onClick={() => setChoosing(true)}
          >
            Choose from My Assets
          </Button>
          {value && (
            <Button size="sm" title="Take the logo off the flags" onClick={() => choose('')}>
              Remove logo
            </Button>
          )}
        </div>
        <input
          ref={picker}
          type="file"
          accept="image/png"
          aria-label="Logo file"
          hidden
          onChange={event => {
            const [file] = event.target.files ?? []
            if (file) void print(file)
            // The same file can be chosen again.
            event.target.value = ''
          }}
        />
      </div>
      {upload.isError && (
        <p role="alert" className={styles.failure}>
          {uploadErrorReasons(upload.error).join(' ')}
        </p>
      )}
      {value && (
        <LookSlider
          label="Logo size"
          title="The logo's height, as a share of the flag's"
          value={size}
          {...pinFlagRanges.logoSize}
          step={0.05}
          scale={100}
          unit="%"
          onSet={onSize}
        />
      )}
      {isChoosing && (
        <LogoChooser
          picked={assetIdOf(value)}
          onPick={id => {
            choose(assetRefOf(id))
            setChoosing(false)
          }}
          onClose={() => setChoosing(false)}
        />
      )}
    </div>
  )
}

/** A logo may be another player's, and is then in no list of this one. */
function useLogoAsset(id: string | null) {
  const pictures = useImageAssets()
  const own = pictures.data?.items.find(asset => asset.id.toLowerCase() === id)
  const isElsewhere = id !== null && !own && !pictures.isLoading
  const others = useResolvedAssets(isElsewhere ? [id] : [])
  return own ?? (id ? others.data?.get(id) : undefined)
}
