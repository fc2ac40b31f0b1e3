/*
 * Runs a CanvasSurfaceController on whichever canvas element the children attach through
 * `canvasRef`, and shares the canvas, its readiness, an immediate draw and the label hit tests by
 * React context. Attaching the element sets state, and the effect that follows builds and starts a
 * controller. Detaching it, or changing the editor, layer or buffer option, destroys that
 * controller. The controller lives in a ref, so functions handed out through the context reach the
 * current one without changing identity.
 */
import {
  createContext,
  type ReactNode,
  type RefCallback,
  use,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { Editor } from '../../editor/create-editor'
import type { LabelHitTests } from '../../editor/input/tool-context'
import type { CanvasRenderer } from '../../render/renderer/canvas-renderer'
import type { RenderLayer } from '../../render/renderer/frame'
import { useEditor } from '../editor-context'
import { CanvasSurfaceController } from './canvas-surface-controller'

const MIN_WINDOW_WIDTH_FOR_RULERS = 768

export interface CanvasContext extends LabelHitTests {
  /** The `ref` of the one `<canvas>` inside the root. CSS must give that element its size. */
  canvasRef: RefCallback<HTMLCanvasElement>
  canvas: HTMLCanvasElement | null
  /** Whether the canvas has a renderer with its fonts and has been drawn. */
  ready: boolean
  /**
   * Draws at once instead of in the next animation frame. It does nothing while there is no
   * renderer or while the canvas is paused.
   */
  renderNow(): void
}

export interface CanvasRootProps {
  layer?: RenderLayer
  showRulers?: boolean
  /** Skips drawing, for a canvas that is hidden for a while. */
  paused?: boolean
  /** Needed to read the canvas's pixels between frames. */
  preserveDrawingBuffer?: boolean
  onReady?(): void
  children?: ReactNode | ((context: CanvasContext) => ReactNode)
}

const Context = createContext<CanvasContext | null>(null)
Context.displayName = 'canvas'

/**
 * The renderer is looked up at each call, because the controller replaces it when it recreates its
 * surface. Until there is one, every test answers null.
 */
function labelHitTests(
  editor: Editor,
  getRenderer: () => CanvasRenderer | null | undefined,
): LabelHitTests {
  return {
    hitTestSectionTitle: (x, y) => getRenderer()?.hitTestSectionTitle(editor.graph, x, y) ?? null,
    hitTestComponentLabel: (x, y) =>
      getRenderer()?.hitTestComponentLabel(editor.graph, x, y) ?? null,
    hitTestFrameTitle: (x, y) =>
      getRenderer()?.hitTestFrameTitle(editor.graph, x, y, editor.state.selectedIds) ?? null,
  }
}

/** Draws the provided editor on the `<canvas>` that its children render with `canvasRef`. */
export function CanvasRoot({
  layer = 'full',
  showRulers = false,
  paused = false,
  preserveDrawingBuffer = false,
  onReady,
  children,
}: CanvasRootProps) {
  const editor = useEditor()
  // The state setter doubles as the ref callback: attaching the element must cause a render, or
  // the effect below would never see it.
  const [canvas, canvasRef] = useState<HTMLCanvasElement | null>(null)
  const [ready, setReady] = useState(false)
  const controllerRef = useRef<CanvasSurfaceController | null>(null)
  // Effect events read the latest props without being dependencies of the effect, so toggling the
  // rulers or pausing keeps the GPU context.
  const wantsRulers = useEffectEvent(() => showRulers)
  const isPaused = useEffectEvent(() => paused)
  const handleReady = useEffectEvent(() => {
    setReady(true)
    onReady?.()
  })

  useEffect(() => {
    if (!canvas) return
    // Only the parameter's presence counts, so `?no-rulers=0` also hides the rulers. It is read
    // once per controller, whereas the window width is checked at every draw: 767 hides them, 768
    // allows them.
    const allowsRulers = !new URLSearchParams(location.search).has('no-rulers')
    const controller = new CanvasSurfaceController(editor, canvas, {
      layer,
      preserveDrawingBuffer,
      showsRulers: () => wantsRulers() && allowsRulers && innerWidth >= MIN_WINDOW_WIDTH_FOR_RULERS,
      isPaused: () => isPaused(),
      onReady: () => handleReady(),
    })
    controllerRef.current = controller
    controller.start().catch(reportError)
    return () => {
      // This also stops a `start` that is still waiting for the library. The ref may go on holding
      // the destroyed controller, which has no renderer and ignores `markDirty`.
      controller.destroy()
      setReady(false)
    }
  }, [editor, canvas, layer, preserveDrawingBuffer])

  // biome-ignore lint/correctness/useExhaustiveDependencies: the next draw reads both
  useLayoutEffect(() => controllerRef.current?.markDirty(), [showRulers, paused])

  const renderNow = useCallback(() => controllerRef.current?.renderNow(), [])
  const labels = useMemo(
    () => labelHitTests(editor, () => controllerRef.current?.getRenderer()),
    [editor],
  )
  const context = useMemo(
    () => ({ canvasRef, canvas, ready, renderNow, ...labels }),
    [canvas, ready, renderNow, labels],
  )
  return (
    <Context value={context}>
      {typeof children === 'function' ? children(context) : children}
    </Context>
  )
}

export function useCanvasContext(): CanvasContext {
  const context = use(Context)
  if (!context) throw new Error('[tessaline] useCanvasContext() called outside <CanvasRoot>')
  return context
}
