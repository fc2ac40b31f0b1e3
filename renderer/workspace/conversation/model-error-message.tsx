import { useState } from 'react'
import { classifyModelError } from './classify-model-error'
import './model-error-message.css'
import { TextToggle } from './text-toggle'

interface ModelErrorMessageProps {
  message: string
  /** Whether the error comes from a model that the user has configured. */
  isOwnModel?: boolean
}

/** A user-facing summary of the error, with the original text behind a toggle. */
export function ModelErrorMessage({ message, isOwnModel }: ModelErrorMessageProps) {
  const { summary, detail } = classifyModelError(message, isOwnModel)
  return (
    <div className="model-error-message">
      <p>{summary}</p>
      {detail && <ErrorDetail key={detail} text={detail} />}
    </div>
  )
}

function ErrorDetail({ text }: { text: string }) {
  const [open, setOpen] = useState(false)
  return (
    <>
      <TextToggle open={open} onClick={() => setOpen(!open)}>
        {open ? '收起详情' : '显示详情'}
      </TextToggle>
      {open && <pre>{text}</pre>}
    </>
  )
}
