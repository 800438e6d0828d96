import { useState } from 'react'
import { Button } from '../../kit/button'
import { FormInput } from '../../kit/form-input'
import admin from '../shared/admin.module.css'
import styles from './competitions.module.css'

/** Whose reason is asked for. One row at a time; another row takes over what was typed. */
export function useReason() {
  const [row, setRow] = useState<string | null>(null)
  const [reason, setReason] = useState('')
  return {
    row,
    reason,
    setRow,
    setReason,
    close() {
      setRow(null)
      setReason('')
    },
  }
}

type Props = {
  /** What the action does, such as "Reject". */
  label: string
  row: string
  asked: ReturnType<typeof useReason>
  isBusy: boolean
  onConfirm: (reason: string) => void
}

/** A button that takes somebody out of the results, once it was told why. */
export function ReasonAction({ label, row, asked, isBusy, onConfirm }: Props) {
  if (asked.row !== row) {
    return (
      <Button
        size="sm"
        variant="quiet"
        className={admin.delete}
        disabled={isBusy}
        onClick={() => asked.setRow(row)}
      >
        {label}
      </Button>
    )
  }
  const reason = asked.reason.trim()
  return (
    <form
      className={styles.reason}
      onSubmit={event => {
        event.preventDefault()
        if (!reason) return
        onConfirm(reason)
        asked.close()
      }}
    >
      <FormInput
        autoFocus
        placeholder="Reason"
        aria-label="Reason"
        value={asked.reason}
        onChange={event => asked.setReason(event.target.value)}
      />
      <Button type="submit" size="sm" disabled={!reason}>
        Confirm
      </Button>
    </form>
  )
}
