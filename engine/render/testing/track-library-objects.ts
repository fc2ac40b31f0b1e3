import type { EmbindObject } from 'canvaskit-wasm'
import type { GraphicsLibrary } from '../library/graphics-library'

type Handle = EmbindObject<string>

function isHandle(value: unknown): value is Handle {
  return typeof value === 'object' && value !== null && 'isDeleted' in value
}

/**
 * Patches the library to track every object that it returns. The returned function lists the class
 * names of the objects that have not been deleted.
 */
export function trackLibraryObjects(library: GraphicsLibrary): () => string[] {
  const handles = new Set<Handle>()
  const note = <T>(result: T) => {
    // A canvas belongs to its surface or recorder.
    if (isHandle(result) && result.constructor.name !== 'Canvas') handles.add(result)
    return result
  }
  const patch = (owner: object, depth: number) => {
    for (const [name, member] of Object.entries(owner)) {
      if (name.startsWith('_') || name.startsWith('HEAP') || typeof member !== 'function') continue
      if (depth > 0 && isHandle(member.prototype)) {
        patch(member, 0)
        patch(member.prototype, 0)
      }
      const tracked = new Proxy(member, {
        apply: (target, self, args) => note(Reflect.apply(target, self, args)),
        construct: (target, args) => note(Reflect.construct(target, args)),
      })
      Reflect.set(owner, name, tracked)
    }
  }
  patch(library, 1)
  return () =>
    [...handles].filter((handle) => !handle.isDeleted()).map((handle) => handle.constructor.name)
}
