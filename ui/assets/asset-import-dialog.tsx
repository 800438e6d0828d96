import { Suspense, useState } from 'react'
import {
  assetNameFromFile,
  type CollisionSurface,
  customAssetLimits,
} from '../../course/sources/map/custom-assets'
import { formatBytes } from '../frame/format-bytes'
import { lazyPage } from '../frame/lazy-page'
import { useLeaveGuard } from '../frame/unsaved-changes'
import { useSingleMutation } from '../frame/use-single-mutation'
import { Button } from '../kit/button'
import { Card } from '../kit/card'
import { Field } from '../kit/field'
import { Notice } from '../kit/notice'
import { Progress } from '../kit/progress'
import { SelectField } from '../kit/select-field'
import { TextField } from '../kit/text-field'
import styles from './asset-import-dialog.module.css'
import { quietOnce, useUploadConvertedAsset } from './asset-queries'
import { formatCount, formatSize } from './asset-words'
import { convertModel } from './convert/convert-model'
import type { ConvertResult } from './convert/convert-types'
import { findModelFile, modelFormatOf } from './convert/picked-files'
import type { ImportSource } from './import-source'
import {
  type ImportChoices,
  isStale,
  type MaterialChoices,
  materialChoiceOf,
} from './material-choice'
import { MaterialSettings } from './material-settings'
import { ReasonList } from './reason-list'
import { surfaceOptions } from './surface-options'

const AssetPreview = lazyPage(() => import('./asset-preview'))

const fileUnits = [
  { label: 'Metres', scale: 1, hint: "The file is in metres (glTF and Blender's default)" },
  {
    label: 'Centimetres',
    scale: 0.01,
    hint: 'The file is in centimetres (common for FBX from 3ds Max or Maya)',
  },
  { label: 'Inches', scale: 0.0254, hint: 'The file is in inches' },
]

type AssetImportDialogProps = { source: ImportSource; onClose: () => void }

export function AssetImportDialog({ source, onClose }: AssetImportDialogProps) {
  const model = findModelFile(source.files)
  const [cancelled] = useState(() => new AbortController())
  return (
    <Card
      aria-label="Import an asset"
      title="New asset"
      description={source.files.map(({ name }) => name).join(', ')}
      actions={
        <Button
          title="Close this import without uploading"
          onClick={() => {
            cancelled.abort()
            onClose()
          }}
        >
          Cancel
        </Button>
      }
    >
      {model ? (
        <ModelImport
          source={source}
          hasUnits={!/^gl/.test(modelFormatOf(model.name)!)}
          cancelled={cancelled.signal}
        />
      ) : (
        <p>Pick a .glb, .gltf, .fbx, .obj or .dae file.</p>
      )}
    </Card>
  )
}

type ModelImportProps = { source: ImportSource; hasUnits: boolean; cancelled: AbortSignal }

function ModelImport({ source, hasUnits, cancelled }: ModelImportProps) {
  const { files } = source
  const [name, setName] = useState(() => assetNameFromFile(source.name))
  const [surface, setSurface] = useState<CollisionSurface | null>(null)
  const [scale, setScale] = useState(1)
  const [materials, setMaterials] = useState<MaterialChoices>({})
  const [progress, setProgress] = useState<{ step: string; fraction: number } | null>(null)
  const [uploadedFiles, setUploadedFiles] = useState<ImportSource['files'] | null>(null)

  const conversion = useSingleMutation({
    // A result is large, and nothing of it is wanted once the dialog is closed.
    gcTime: 0,
    meta: quietOnce(cancelled),
    mutationFn: (asked: ImportChoices) => {
      const { files, scale, materials, surface } = asked
      const options = { scale, materials, ...(surface && { surfaceType: surface }) }
      return convertModel(files, options, (step, fraction) => setProgress({ step, fraction }))
    },
    onSuccess(result, asked) {
      // What was chosen while it ran stays chosen, and asks for another conversion.
      setSurface(current => (current === asked.surface ? result.surfaceType : current))
      setMaterials(
        Object.fromEntries(result.materials.map(one => [one.name, materialChoiceOf(one)])),
      )
    },
    onSettled: () => setProgress(null),
  })
  const upload = useUploadConvertedAsset(cancelled)

  const choices = { files, scale, surface, materials }
  const { data: result, variables: asked } = conversion
  const isCurrent = result && asked && !isStale(result, asked, choices)
  // A corrected file that was picked again may be uploaded too.
  const isUploaded = upload.isSuccess && uploadedFiles === files

  useLeaveGuard({
    isDirty: () => result !== undefined && !upload.isPending && !isUploaded,
    unsavedMessage: 'Your converted model is not uploaded yet.',
  })

  function send(converted: ConvertResult) {
    setUploadedFiles(files)
    upload.mutate({ name, converted, sourceFormat: converted.sourceFormat })
  }

  return (
    <div className={styles.columns}>
      <div className={styles.setUp}>
        <TextField
          label="Name"
          value={name}
          maxLength={customAssetLimits.nameMaxLength}
          title="The asset's name in your library and the game's editor"
          onChange={setName}
        />
        <Field label="What the ball plays it as">
          <div title="The bounce and roll the ball gets off the asset; a material can play as its own below">
            <SelectField
              aria-label="What the ball plays it as"
              size="md"
              options={surfaceOptions}
              value={surface ?? result?.surfaceType ?? 'wood'}
              onChange={setSurface}
            />
          </div>
        </Field>
        {hasUnits && (
          <fieldset className={styles.units}>
            <legend>Units the file is in</legend>
            {fileUnits.map(unit => (
              <Button
                key={unit.label}
                size="sm"
                title={unit.hint}
                aria-pressed={unit.scale === scale}
                onClick={() => setScale(unit.scale)}
              >
                {unit.label}
              </Button>
            ))}
          </fieldset>
        )}
        {result && result.materials.length > 0 && (
          <div>
            <h3 className={styles.heading}>Materials</h3>
            {result.materials.map(material => (
              <MaterialSettings
                key={material.name}
                material={material}
                choice={materials[material.name] ?? materialChoiceOf(material)}
                assetSurface={surface ?? result.surfaceType}
                onChange={choice =>
                  setMaterials(current => ({ ...current, [material.name]: choice }))
                }
              />
            ))}
          </div>
        )}
        <div className={styles.actions}>
          {!isCurrent && (
            <Button
              variant="primary"
              title="Make the LODs and compressed textures on this computer, and show the result"
              disabled={conversion.isPending}
              onClick={() => {
                if (upload.isError) upload.reset()
                conversion.mutate(choices)
              }}
            >
              {result ? 'Convert again' : 'Convert'}
            </Button>
          )}
          {isCurrent && (
            <Button
              variant="primary"
              title="Upload it to your library, ready to place in the game's course editor"
              disabled={upload.isPending || isUploaded || !name.trim()}
              onClick={() => send(result)}
            >
              {upload.isPending
                ? 'Uploading…'
                : isUploaded
                  ? 'In your library'
                  : 'Upload to My Assets'}
            </Button>
          )}
        </div>
        {progress && (
          <div className={styles.progress} role="status">
            <span>{progress.step}…</span>
            <Progress label="Conversion" percent={Math.round(progress.fraction * 100)} />
          </div>
        )}
        {conversion.isError && (
          <ReasonList label="Why it couldn't be converted" error={conversion.error} />
        )}
        {upload.isError && <ReasonList label="Why it was refused" error={upload.error} />}
        {isUploaded && (
          <Notice tone="success" role="status">
            {upload.data.name} is in your library. Place it from My Assets in the game's course
            editor.
          </Notice>
        )}
      </div>
      {result && <Conversion result={result} />}
    </div>
  )
}

function Conversion({ result }: { result: ConvertResult }) {
  const { lodTriangles, size, textureCount, textureBytes, bytes } = result.summary
  return (
    <div className={styles.result}>
      <Suspense fallback={<div className={styles.previewPlace} />}>
        <AssetPreview previewGlb={result.previewGlb} lodTriangles={lodTriangles} />
      </Suspense>
      <dl className={styles.facts}>
        <dt>Size</dt>
        <dd>{formatSize(size)}</dd>
        <dt>Triangles</dt>
        <dd>{lodTriangles.map(formatCount).join(' / ')}</dd>
        <dt>Textures</dt>
        <dd>{`${textureCount} · ${formatBytes(textureBytes)}`}</dd>
        <dt>File</dt>
        <dd>{formatBytes(bytes)}</dd>
      </dl>
      {result.notes.length > 0 && (
        <Notice tone="warning">
          <ul className={styles.notes}>
            {result.notes.map(note => (
              <li key={note}>{note}</li>
            ))}
          </ul>
        </Notice>
      )}
    </div>
  )
}
