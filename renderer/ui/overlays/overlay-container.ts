/** Where an overlay anchored to `anchor` is portaled: everything outside an open modal is inert. */
export function overlayContainer(anchor: Element | null): HTMLElement {
  return anchor?.closest('dialog') ?? document.body
}
