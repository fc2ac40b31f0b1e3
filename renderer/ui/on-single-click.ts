import type { MouseEvent } from 'react'

/** Ignores the second click of a double click, which would undo or repeat the first. */
export function onSingleClick(onClick: () => void): (event: MouseEvent) => void {
  return ({ detail }) => {
    if (detail < 2) onClick()
  }
}
