import type { MouseEvent } from 'react'

/** Drops the second press of a double click: it would undo the first one, or do it twice. */
export function onSingleClick(act: () => void): (event: MouseEvent) => void {
  return ({ detail }) => {
    if (detail < 2) act()
  }
}
