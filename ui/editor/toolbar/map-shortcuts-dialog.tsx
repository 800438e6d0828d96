import { useState } from 'react'
import { Button } from '../../kit/button'
import { Dialog } from '../../kit/dialog'
import type { MapShortcut } from './map-shortcuts'
import styles from './map-toolbar.module.css'
import { ToolbarGroup } from './toolbar-button'
import { ToolbarIcon } from './toolbar-icon'

export function MapShortcutsDialog({ shortcuts }: { shortcuts: readonly MapShortcut[] }) {
  const [open, setOpen] = useState(false)
  const close = () => setOpen(false)
  return (
    <ToolbarGroup>
      <button
        type="button"
        className={styles.text}
        title="Every key and gesture on this map"
        onClick={() => setOpen(true)}
      >
        <ToolbarIcon name="keys" />
        <span>Shortcuts</span>
      </button>
      <Dialog
        open={open}
        title="Shortcuts"
        onClose={close}
        focusBody
        footer={
          <Button title="Close the shortcuts" onClick={close}>
            Close
          </Button>
        }
      >
        <dl className={styles.shortcuts}>
          {shortcuts.map(({ keys, what }) => (
            <div key={keys}>
              <dt>{keys}</dt>
              <dd>{what}</dd>
            </div>
          ))}
        </dl>
      </Dialog>
    </ToolbarGroup>
  )
}
