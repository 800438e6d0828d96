import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { Button } from '../kit/button'
import { Dialog } from '../kit/dialog'
import { createValueStore, useStoreValue } from './value-store'

/** What a page says about leaving it. */
export type UnsavedGuard = {
  isDirty: () => boolean
  /** Whether the changes are still there at that path. */
  isKeptAt?: (path: string) => boolean
  /** Without it the changes can only be kept by staying, or dropped. */
  save?: () => unknown
  /** What would be lost, as a sentence. */
  unsavedMessage?: string
  /** Whether an operation runs that leaving would end. */
  isBusy?: () => boolean
  cancelBusy?: () => unknown
  busyMessage?: string
}

type LeaveGuard = {
  /** Makes the guard the current one; the answer takes it away again. */
  register: (guard: UnsavedGuard) => () => void
  /** Resolves true when the page may be left. */
  confirmLeave: () => Promise<boolean>
  /**
   * Whether changes would end with going to that path, or without one with the window's page, and the
   * player has not agreed to it.
   */
  wouldLose: (path?: string) => boolean
}

type Question = {
  kind: 'busy' | 'unsaved'
  guard: UnsavedGuard
  answer: (mayLeave: boolean) => void
}

const LeaveGuardContext = createContext<LeaveGuard | null>(null)

export function useUnsavedGuard(): LeaveGuard {
  const context = useContext(LeaveGuardContext)
  if (!context) throw new Error('useUnsavedGuard must be used within UnsavedChangesProvider')
  return context
}

/** Registers a page's guard while it is shown. The callbacks may be new at every render. */
export function useLeaveGuard(guard: UnsavedGuard) {
  const { register } = useUnsavedGuard()
  const latest = useRef(guard)
  useLayoutEffect(() => {
    latest.current = guard
  })
  useLayoutEffect(
    () =>
      register({
        isDirty: () => latest.current.isDirty(),
        isKeptAt: path => latest.current.isKeptAt?.(path) ?? false,
        get save() {
          return latest.current.save
        },
        get unsavedMessage() {
          return latest.current.unsavedMessage
        },
        isBusy: () => latest.current.isBusy?.() ?? false,
        cancelBusy: () => latest.current.cancelBusy?.(),
        get busyMessage() {
          return latest.current.busyMessage
        },
      }),
    [register],
  )
}

export function UnsavedChangesProvider({ children }: { children: ReactNode }) {
  const current = useRef<UnsavedGuard | null>(null)
  /** Its page may be left whatever is lost. */
  const released = useRef<UnsavedGuard | null>(null)
  // React keeps the functions given to a setter until the next drawing, and with them each page that was left.
  const [asked] = useState(() => createValueStore<Question | null>(null))
  const question = useStoreValue(asked)

  const context = useMemo<LeaveGuard>(
    () => ({
      register(guard) {
        current.current = guard
        return () => {
          // A page that came later keeps its own guard.
          if (current.current === guard) current.current = null
          // A course link has opened another page over the question.
          const open = asked.get()
          if (open?.guard !== guard) return
          open.answer(false)
          asked.set(null)
        }
      },
      async confirmLeave() {
        const guard = current.current
        const kind = guard?.isBusy?.() ? 'busy' : guard?.isDirty() ? 'unsaved' : null
        if (!guard || !kind) return true
        return new Promise(resolve => {
          asked.get()?.answer(false)
          asked.set({ kind, guard, answer: resolve })
        })
      },
      wouldLose(path) {
        const guard = current.current
        if (!guard || guard === released.current || !guard.isDirty()) return false
        return path === undefined || !guard.isKeptAt?.(path)
      },
    }),
    [asked],
  )
  useEffect(() => {
    // Has the browser ask before a reload or the window's end, which keep nothing.
    const ask = (event: Event) => {
      if (context.wouldLose()) event.preventDefault()
    }
    addEventListener('beforeunload', ask)
    return () => removeEventListener('beforeunload', ask)
  }, [context])

  return (
    <LeaveGuardContext value={context}>
      {children}
      {question && (
        <LeaveDialog
          question={question}
          onAnswer={mayLeave => {
            asked.set(null)
            released.current = mayLeave ? question.guard : null
            question.answer(mayLeave)
          }}
        />
      )}
    </LeaveGuardContext>
  )
}

function LeaveDialog({
  question: { kind, guard },
  onAnswer,
}: {
  question: Question
  onAnswer: (mayLeave: boolean) => void
}) {
  const [isWorking, setWorking] = useState(false)

  async function finish(work: () => unknown) {
    setWorking(true)
    try {
      await work()
      onAnswer(true)
    } catch {
      onAnswer(false)
    }
  }

  if (kind === 'busy') {
    return (
      <Dialog
        open
        role="alertdialog"
        layer="confirm"
        title="Operation in Progress"
        footer={
          <>
            <Button disabled={isWorking} onClick={() => onAnswer(false)}>
              Stay
            </Button>
            <Button
              variant="danger"
              disabled={isWorking}
              onClick={() => finish(() => guard.cancelBusy?.())}
            >
              {isWorking ? 'Cancelling...' : 'Cancel Operation and Leave'}
            </Button>
          </>
        }
      >
        <p>{guard.busyMessage ?? 'An operation is still running on this step.'}</p>
      </Dialog>
    )
  }
  const { save } = guard
  return (
    <Dialog
      open
      role="alertdialog"
      layer="confirm"
      title="Unsaved Changes"
      footer={
        <>
          <Button disabled={isWorking} onClick={() => onAnswer(false)}>
            Cancel
          </Button>
          <Button disabled={isWorking} onClick={() => onAnswer(true)}>
            Continue without Saving
          </Button>
          {save && (
            <Button variant="primary" disabled={isWorking} onClick={() => finish(save)}>
              {isWorking ? 'Saving...' : 'Save and Continue'}
            </Button>
          )}
        </>
      }
    >
      <p>{guard.unsavedMessage ?? 'You have unsaved changes on this step.'}</p>
    </Dialog>
  )
}
