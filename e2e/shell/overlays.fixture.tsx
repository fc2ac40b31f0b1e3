/*
 * Mounts a page with the real overlay components, so that their behaviour can be tried in
 * combination. It offers popovers inside popovers, the same pair inside a dialog, a tooltip and a
 * toast raised from that dialog, and a guide that points at a chosen button. Each overlay is
 * opened by a plain button, and its state lives in the component that renders it.
 */
import { type ReactNode, useRef, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { InlineToast } from '../../renderer/shell/frame/toast'
import { Coachmark } from '../../renderer/shell/layer-routes/coachmark'
import '../../renderer/ui/tokens.css'
import '../../renderer/ui/base.css'
import { Button } from '../../renderer/ui/button'
import { TextField } from '../../renderer/ui/fields/text-field'
import { MenuItem } from '../../renderer/ui/menu-item'
import { Dialog } from '../../renderer/ui/overlays/dialog'
import { Popover } from '../../renderer/ui/overlays/popover'
import { Tooltip } from '../../renderer/ui/overlays/tooltip'

/**
 * `opener` is given to both the button and the popover, so the popover knows which element it
 * belongs to. The content is mounted only while open, so closing discards its state, including an
 * inner popover.
 */
function PopoverButton(props: { label: string; role?: 'menu'; children: ReactNode }) {
  const opener = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button ref={opener} onClick={() => setOpen(!isOpen)}>
        {props.label}
      </Button>
      {isOpen && <Popover {...props} opener={opener} onClose={() => setOpen(false)} />}
    </>
  )
}

function NestedPopovers() {
  // Kept outside the popover, so the committed text outlives it. Typing `abc` and leaving the
  // field puts `abc` into the output; if closing removed the field without a blur, the output
  // would stay as it was.
  const [committed, setCommitted] = useState('')
  return (
    <>
      <PopoverButton label="outer">
        <TextField aria-label="field" onBlur={(event) => setCommitted(event.target.value)} />
        <PopoverButton label="inner" role="menu">
          <MenuItem>first</MenuItem>
          <MenuItem checked>last</MenuItem>
        </PopoverButton>
      </PopoverButton>
      <output>{committed}</output>
    </>
  )
}

function Page() {
  const [isDialogOpen, setDialogOpen] = useState(false)
  // The toast is set from inside the dialog but rendered beside it, so it does not depend on the
  // dialog staying open.
  const [hasToast, setToast] = useState(false)
  // The clicked button serves as both the open flag and the target. `currentTarget` gives the
  // button itself even if the click landed on something inside it.
  const [guided, setGuided] = useState<HTMLElement | null>(null)
  // With a single step, going on and closing both end the guide.
  const endGuide = () => setGuided(null)
  return (
    <main style={{ padding: 40, '--strip': '40px' } as React.CSSProperties}>
      <NestedPopovers />
      <Button onClick={() => setDialogOpen(true)}>modal</Button>
      <Button onClick={(event) => setGuided(event.currentTarget)}>guide</Button>
      <Button
        style={{ position: 'fixed', right: 20, bottom: 20 }}
        onClick={(event) => setGuided(event.currentTarget)}
      >
        corner
      </Button>
      {isDialogOpen && (
        <Dialog
          title="modal"
          closeOnBackdrop
          onClose={() => setDialogOpen(false)}
          actions={
            <Tooltip text="hint">
              <Button onClick={() => setToast(true)}>fail</Button>
            </Tooltip>
          }
        >
          <NestedPopovers />
        </Dialog>
      )}
      <InlineToast
        toast={hasToast ? { kind: 'error', message: 'failed' } : null}
        onClose={() => setToast(false)}
      />
      {guided && (
        <Coachmark
          target={guided}
          title="step"
          description="text"
          step={1}
          total={1}
          actionLabel="done"
          onNext={endGuide}
          onClose={endGuide}
        />
      )}
    </main>
  )
}

// The host page has to contain an element with the id `root`, or this throws.
createRoot(document.getElementById('root')!).render(<Page />)
