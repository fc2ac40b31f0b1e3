/*
 * Turns a yes-or-no dialog into a promise. `confirm` stores the message with the promise's
 * resolver in state, which makes `dialog` non-null; the pressed button then clears that state and
 * settles the promise. The promise stays pending unless the caller renders `dialog`.
 */
import { type ReactNode, useCallback, useState } from 'react'
import { Button } from '../button'
import { Dialog } from './dialog'

interface Question {
  message: string
  resolve: (confirmed: boolean) => void
}

/** `confirm` resolves with the user's answer; render `dialog` anywhere. */
export function useConfirmation(): {
  confirm: (message: string) => Promise<boolean>
  dialog: ReactNode
} {
  const [question, setQuestion] = useState<Question | null>(null)
  const confirm = useCallback(
    (message: string) => new Promise<boolean>((resolve) => setQuestion({ message, resolve })),
    [],
  )

  // Dismissing the dialog through `onClose` arrives here as false, the same as the cancel button.
  function answer(confirmed: boolean) {
    setQuestion(null)
    question?.resolve(confirmed)
  }

  const dialog = question && (
    <Dialog
      title="请确认"
      onClose={() => answer(false)}
      actions={
        <>
          <Button onClick={() => answer(false)}>取消</Button>
          <Button variant="primary" onClick={() => answer(true)}>
            确定
          </Button>
        </>
      }
    >
      {question.message}
    </Dialog>
  )
  return { confirm, dialog }
}
