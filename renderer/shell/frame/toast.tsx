/*
 * Shows short notices in a page-level container, by two routes. A page can hold the toast in its
 * own state and render InlineToast, or call useToast, whose `pushToast` adds an entry to the list
 * kept by ToastProvider. Both routes share the Toast markup and useAutoClose, which closes success
 * and info toasts after AUTO_CLOSE_MS and leaves errors open. useToast needs a ToastProvider above
 * it and throws without one.
 */
import { CircleCheck, CircleX, Info, X } from 'lucide-react'
import {
  createContext,
  type ReactNode,
  use,
  useCallback,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { Icon } from '../../ui/icon'
import './window.css'
import './toast.css'

const AUTO_CLOSE_MS = 3000

type ToastTone = 'success' | 'error' | 'info'

interface ToastAction {
  label: string
  onClick: () => void
}

/** The toast that a page currently shows. */
export interface InlineToastInput {
  kind: ToastTone
  message: string
}

/** Shows a toast in place of an identical one. Returns a function that closes it. */
type PushToast = (message: string, tone?: ToastTone, action?: ToastAction) => () => void

const TONES = {
  success: { icon: CircleCheck, title: '操作成功' },
  error: { icon: CircleX, title: '操作失败' },
  info: { icon: Info, title: '提示' },
}

interface ToastProps {
  tone: ToastTone
  message: string
  onClose: () => void
  action?: ToastAction
}

/**
 * An error gets the role "alert", which screen readers announce at once, and a close button, since
 * no timer removes it. Other tones rely on the timer.
 */
export function Toast({ tone, message, onClose, action }: ToastProps) {
  const { icon, title } = TONES[tone]
  return (
    <div className="ov-toast" role={tone === 'error' ? 'alert' : 'status'}>
      <Icon of={icon} />
      <p>
        <strong>{title}：</strong>
        {message}
      </p>
      {action && (
        <button
          type="button"
          className="ov-toast-action"
          onClick={() => {
            action.onClick()
            onClose()
          }}
        >
          {action.label}
        </button>
      )}
      {tone === 'error' && (
        <button
          type="button"
          className="ov-toast-close"
          aria-label="关闭错误提示"
          onClick={onClose}
        >
          <Icon of={X} size="small" />
        </button>
      )}
    </div>
  )
}

/** A toast controlled by its page. Errors stay until closed; others close automatically. */
export function InlineToast({
  toast,
  onClose,
}: {
  toast: InlineToastInput | null | undefined
  onClose: () => void
}) {
  useAutoClose(toast, toast?.kind === 'error', onClose)
  if (!toast) return null
  return (
    <ToastStack>
      <Toast tone={toast.kind} message={toast.message} onClose={onClose} />
    </ToastStack>
  )
}

const ToastContext = createContext<{ pushToast: PushToast } | null>(null)

/** The component's toasts close when it unmounts. */
export function useToast(): { pushToast: PushToast } {
  const context = use(ToastContext)
  if (!context) throw new Error('useToast must be used inside ToastProvider')
  const { pushToast } = context
  // Collects the close function of each toast this component pushed. `splice(0)` empties the list
  // while handing it over, and closing a toast that is already gone does nothing.
  const closers = useRef<(() => void)[]>([])
  useEffect(
    () => () => {
      for (const close of closers.current.splice(0)) close()
    },
    [],
  )
  return {
    pushToast: useCallback(
      (...toast) => {
        const close = pushToast(...toast)
        closers.current.push(close)
        return close
      },
      [pushToast],
    ),
  }
}

interface ToastEntry {
  id: number
  tone: ToastTone
  message: string
  action?: ToastAction
}

export function ToastProvider({ children }: { children: ReactNode }) {
  const [entries, setEntries] = useState<readonly ToastEntry[]>([])
  // Ids only count up and are not reused, so they serve as React keys and an old close function
  // can't hit a newer toast.
  const lastId = useRef(0)
  const close = useCallback((id: number) => {
    setEntries((current) => current.filter((entry) => entry.id !== id))
  }, [])
  const pushToast = useCallback<PushToast>(
    (message, tone = 'info', action) => {
      lastId.current += 1
      const entry = { id: lastId.current, tone, message, action }
      // A repeated toast replaces its twin under a new id and moves to the end. If toast 1 is
      // pushed again as toast 2, only 2 remains, with a fresh timer, and the close function of 1
      // finds nothing to remove.
      setEntries((current) => [...current.filter((other) => !isSameToast(other, entry)), entry])
      return () => close(entry.id)
    },
    [close],
  )
  // Keeps one context object for the provider's lifetime. A new object on each render would
  // re-render the useToast callers whenever a toast opens or closes. The first `pushToast` stays
  // valid because its dependencies don't change.
  const [context] = useState({ pushToast })

  return (
    <ToastContext value={context}>
      {children}
      <ToastStack>
        {entries.map((entry) => (
          <PushedToast key={entry.id} entry={entry} onClose={() => close(entry.id)} />
        ))}
      </ToastStack>
    </ToastContext>
  )
}

/**
 * The action isn't compared, so a repeated message takes over the newer action.
 */
function isSameToast(a: ToastEntry, b: ToastEntry): boolean {
  return a.tone === b.tone && a.message === b.message
}

function PushedToast({ entry, onClose }: { entry: ToastEntry; onClose: () => void }) {
  const { tone, message, action } = entry
  // `entry` stays the same object while other toasts come and go, so their changes don't restart
  // this timer.
  useAutoClose(entry, tone === 'error', onClose)
  return <Toast tone={tone} message={message} action={action} onClose={onClose} />
}

function useAutoClose(
  toast: object | null | undefined,
  isPersistent: boolean,
  onClose: () => void,
) {
  // Callers pass a new `onClose` on each render. As a dependency it would restart the 3 seconds
  // every time; the effect event avoids that and still calls the latest one.
  const close = useEffectEvent(onClose)
  useEffect(() => {
    if (!toast || isPersistent) return
    const timer = setTimeout(close, AUTO_CLOSE_MS)
    return () => clearTimeout(timer)
  }, [toast, isPersistent])
}

// All stacks share one container, so toasts never overlap.
export function ToastStack({ children }: { children: ReactNode }) {
  return createPortal(
    <section className="ov-toasts" aria-label="通知" aria-live="polite">
      {children}
    </section>,
    document.getElementById('toasts') ?? document.body,
  )
}
