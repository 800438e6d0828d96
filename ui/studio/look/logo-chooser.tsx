import { useState } from 'react'
import { useImageAssets } from '../../assets/asset-queries'
import { ReadState } from '../../frame/read-state'
import { Button } from '../../kit/button'
import { Dialog } from '../../kit/dialog'
import { FormInput } from '../../kit/form-input'
import styles from './whole-course-look-panel.module.css'

type LogoChooserProps = {
  picked: string | null
  onPick(assetId: string): void
  onClose(): void
}

export function LogoChooser({ picked, onPick, onClose }: LogoChooserProps) {
  const [search, setSearch] = useState('')
  const pictures = useImageAssets()
  const { data } = pictures
  const wanted = search.trim().toLowerCase()
  const found = data?.items.filter(({ name }) => name.toLowerCase().includes(wanted)) ?? []
  return (
    <Dialog
      open
      title="Choose a logo"
      onClose={onClose}
      footer={
        <Button title="Close without changing the logo" onClick={onClose}>
          Close
        </Button>
      }
    >
      <FormInput
        type="search"
        className={styles.search}
        placeholder="Search your pictures"
        aria-label="Search your pictures"
        title="Narrow your pictures by name"
        value={search}
        onChange={event => setSearch(event.target.value)}
      />
      {!data ? (
        <ReadState
          read={pictures}
          loading="Loading your pictures…"
          failed="Couldn't load your pictures."
        />
      ) : data.items.length === 0 ? (
        <p>No pictures in My Assets yet: upload a logo and it goes there.</p>
      ) : found.length === 0 ? (
        <p>No picture is named like that.</p>
      ) : (
        <ul className={styles.pictures} aria-label="Your pictures">
          {found.map(({ id, name, thumbnailUrl }) => (
            <li key={id}>
              <button
                type="button"
                aria-label={`Use ${name} as the logo`}
                aria-pressed={id.toLowerCase() === picked}
                title={`Print ${name} on every flag`}
                onClick={() => onPick(id)}
              >
                <img src={thumbnailUrl} alt="" />
                <span>{name}</span>
              </button>
            </li>
          ))}
        </ul>
      )}
    </Dialog>
  )
}
