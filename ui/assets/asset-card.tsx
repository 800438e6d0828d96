import { type ComponentProps, Fragment, useState } from 'react'
import { customAssetLimits } from '../../course/sources/map/custom-assets'
import type { CustomAsset } from '../../server/types/assets'
import { failureText } from '../frame/failure-text'
import { formatBytes } from '../frame/format-bytes'
import { Button } from '../kit/button'
import { FormInput } from '../kit/form-input'
import { onFirstClick } from '../kit/second-click'
import styles from './asset-card.module.css'
import { useDeleteAsset, useRenameAsset } from './asset-queries'
import { AssetVersions } from './asset-versions'
import { assetSurfaceLabels, formatCount, formatSize } from './asset-words'
import { LineIcon } from './line-icon'

export function AssetCard({ asset }: { asset: CustomAsset }) {
  const [newName, setNewName] = useState<string | null>(null)
  const [confirmsDeletion, setConfirmsDeletion] = useState(false)
  const [showsVersions, setShowsVersions] = useState(false)
  const renaming = useRenameAsset()
  const deletion = useDeleteAsset()
  const isPicture = asset.kind === 'image'
  const failure = renaming.error ?? deletion.error

  const rename = () =>
    renaming.mutate(
      { id: asset.id, name: newName! },
      // More may have been typed since.
      { onSuccess: (_, { name }) => setNewName(now => (now === name ? null : now)) },
    )

  // Why something failed matters only as long as it is being tried.
  function keepName() {
    renaming.reset()
    setNewName(null)
  }
  function keepAsset() {
    deletion.reset()
    setConfirmsDeletion(false)
  }

  function actions() {
    if (newName !== null) {
      return (
        <>
          <Action
            icon="save"
            title="Keep the new name"
            disabled={!newName.trim() || renaming.isPending}
            onClick={rename}
          >
            Save
          </Action>
          <Action icon="cancel" title="Keep the old name" onClick={keepName}>
            Cancel
          </Action>
        </>
      )
    }
    if (confirmsDeletion) {
      return (
        <>
          <Action
            icon="delete"
            variant="danger"
            title={
              isPicture
                ? 'Take it out of My Assets. Courses whose flags already fly it keep it.'
                : 'Take it out of your library. Courses it already stands on keep it.'
            }
            disabled={deletion.isPending}
            onClick={onFirstClick(() => deletion.mutate(asset.id))}
          >
            Delete
          </Action>
          <Action icon="cancel" title="Keep this asset" onClick={keepAsset}>
            Keep
          </Action>
        </>
      )
    }
    return (
      <>
        <Action
          icon="rename"
          title="Give this asset a new name"
          onClick={() => setNewName(asset.name)}
        >
          Rename
        </Action>
        <Action
          icon="delete"
          title="Delete this asset from your library (you confirm it next)"
          onClick={() => setConfirmsDeletion(true)}
        >
          Delete
        </Action>
        {!isPicture && (
          <Action
            icon="versions"
            title="Every version sent of this asset, and which one courses draw"
            aria-expanded={showsVersions}
            onClick={() => setShowsVersions(!showsVersions)}
          >
            Versions
          </Action>
        )}
      </>
    )
  }

  return (
    <li className={styles.card}>
      <img className={styles.picture} src={asset.thumbnailUrl} alt="" loading="lazy" />
      {newName === null ? (
        <h3 className={styles.name} title={asset.name}>
          {asset.name}
        </h3>
      ) : (
        <FormInput
          aria-label="New name"
          // The player has just asked to type here.
          autoFocus
          onFocus={({ target }) => target.select()}
          maxLength={customAssetLimits.nameMaxLength}
          value={newName}
          onChange={event => setNewName(event.target.value)}
          onKeyDown={event => {
            if (event.key === 'Enter' && newName.trim() && !renaming.isPending) rename()
            if (event.key === 'Escape') keepName()
          }}
        />
      )}
      {isPicture ? <PictureFacts asset={asset} /> : <ModelFacts asset={asset} />}
      <div className={styles.actions}>{actions()}</div>
      {showsVersions && <AssetVersions asset={asset} />}
      {failure && (
        <p role="alert" className={styles.failure}>
          {failureText(failure, 'That did not work.')}
        </p>
      )}
    </li>
  )
}

type ActionProps = ComponentProps<typeof Button> & { icon: ComponentProps<typeof LineIcon>['name'] }

function Action({ icon, children, variant = 'quiet', ...rest }: ActionProps) {
  return (
    <Button size="sm" variant={variant} className={styles.action} {...rest}>
      <LineIcon name={icon} />
      {children}
    </Button>
  )
}

function PictureFacts({ asset: { imageSize, bytes } }: { asset: CustomAsset }) {
  const pixels = imageSize && `${imageSize.width} × ${imageSize.height} px`
  return (
    <p className={styles.facts}>
      <FactLine facts={['PNG', pixels, formatBytes(bytes)]} />
    </p>
  )
}

function ModelFacts({ asset }: { asset: CustomAsset }) {
  const { size, bytes, lodTriangles = [], version = 1 } = asset
  const surfaces = assetSurfaceLabels(asset).join(' + ')
  return (
    <p className={styles.facts}>
      <FactLine facts={[surfaces, size && formatSize(size), formatBytes(bytes)]} />
      <br />
      <FactLine
        facts={[
          `${formatCount(lodTriangles[0] ?? 0)} triangles`,
          `${lodTriangles.length} LODs`,
          `version ${version}`,
        ]}
      />
    </p>
  )
}

/** A narrow card breaks the line between facts, not within one. */
function FactLine({ facts }: { facts: (string | undefined)[] }) {
  return facts.filter(Boolean).map((fact, index) => (
    <Fragment key={fact}>
      {index > 0 && ' · '}
      <span>{fact}</span>
    </Fragment>
  ))
}
