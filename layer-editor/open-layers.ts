/*
 * Holds the current body and revision of one document in a closure, so callers reach them only
 * through the returned functions. A toggle replaces the body at once, reports the change and
 * appends a save to a promise chain. Saves must not overlap, because each one sends the revision
 * that the last successful one returned.
 */
import type { LayerDocument, LayerNode } from '../contract/layer-document'
import type { LayerEditorMountOptions } from '../contract/layer-editor'
import { errorMessageText } from '../renderer/api/client/error-message-text'
import { saveLayerDocument } from '../renderer/layer-host/layer-documents'

interface LayerEvents extends Pick<LayerEditorMountOptions, 'onNotify'> {
  onChange: () => void
}

/** The layers of one document; every change is saved at once, one save after the other. */
export function openLayers(document: LayerDocument, { onChange, onNotify }: LayerEvents) {
  let { revision, document: body } = document
  let saving: Promise<void> | undefined

  async function save(): Promise<void> {
    try {
      // The body is read when the save starts, not when it was queued, so a waiting save also
      // carries later toggles.
      const answer = await saveLayerDocument(document.id, revision, body)
      revision = answer.document.revision
    } catch (error) {
      // Swallowing the error keeps the chain going. The change stays in `body`, so the next save
      // sends it again.
      onNotify(errorMessageText(error), 'error')
    }
  }

  return {
    nodes: (): readonly LayerNode[] => body.nodes,
    /** The save that is still under way. */
    saving: () => saving,
    toggle(id: string) {
      const nodes = body.nodes.map((node) =>
        node.id === id ? { ...node, visible: !node.visible } : node,
      )
      body = { ...body, nodes }
      onChange()
      const last: Promise<void> = (saving ?? Promise.resolve()).then(save).then(() => {
        // Only the newest save clears the field; an earlier one would hide those still queued
        // behind it.
        if (saving === last) saving = undefined
      })
      saving = last
    },
  }
}
