/*
 * Mounts the image annotation editor alone on a page, over an image drawn at startup, for a test
 * to drive from outside. The page component owns the draft: the editor and the text field in its
 * composer slot both change it through `setDraft`. A submission goes to `receive`, which either
 * throws the error a test has requested or appends to `window.submissions`, where the test reads
 * it.
 */
import { useState } from 'react'
import { createRoot } from 'react-dom/client'
import '../../renderer/ui/tokens.css'
import '../../renderer/ui/base.css'
import { preventStrayUndo } from '../../renderer/ui/fields/prevent-stray-undo'
import type {
  AnnotationDraft,
  AnnotationSubmission,
} from '../../renderer/workspace/annotations/image-annotation'
import { KeyedImageAnnotationEditor } from '../../renderer/workspace/annotations/image-annotation-editor'

// The annotation editor on a page of its own.

declare global {
  interface Window {
    submissions: AnnotationSubmission[]
    /** Makes the next submission fail with this message. */
    submitError?: string
  }
}

function receive(submission: AnnotationSubmission) {
  const { submitError } = window
  // Cleared before the throw, so one message fails one submission and the retry succeeds.
  delete window.submitError
  if (submitError) throw new Error(submitError)
  window.submissions.push(submission)
}

function Page({ url }: { url: string }) {
  const [draft, setDraft] = useState<AnnotationDraft>({ feedback: '', annotations: [] })
  return (
    <KeyedImageAnnotationEditor
      source={{ id: 'v1', url, alt: '' }}
      draft={draft}
      onChange={setDraft}
      onSubmit={receive}
      onClose={() => {}}
      slots={{
        composer: ({ submit, canSubmit }) => (
          <form action={submit}>
            <input
              aria-label="意见"
              value={draft.feedback}
              onChange={(event) => setDraft({ ...draft, feedback: event.target.value })}
            />
            <button type="submit" disabled={!canSubmit}>
              发送
            </button>
          </form>
        ),
      }}
    />
  )
}

/**
 * Flat colored squares, so that a misplaced mark is detectable. The URL's hash can set the size and
 * replace the squares by noise, which does not compress: "#4000x400", "#1600x1000-noise".
 */
function drawTestImage(): string {
  const canvas = document.createElement('canvas')
  // "#1600x1000-noise" yields 1600 and 1000. Without digits the match is null, and the empty array
  // lets both defaults apply.
  const [width = 1600, height = 1200] = location.hash.match(/\d+/g)?.map(Number) ?? []
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')!
  // Sixteen by twelve squares of 100 pixels fill the default 1600x1200. Column 3, row 2 is `rgb(0
  // 48 40)`, so a color identifies its square. A smaller canvas cuts squares off, and a larger one
  // stays transparent beyond them.
  for (let x = 0; x < 16; x++) {
    for (let y = 0; y < 12; y++) {
      context.fillStyle = `rgb(0 ${x * 16} ${y * 20})`
      context.fillRect(x * 100, y * 100, 100, 100)
    }
  }
  if (location.hash.endsWith('noise')) {
    const noise = context.createImageData(width, height)
    for (let index = 0; index < noise.data.length; index++) {
      // Every fourth byte is alpha and stays at 255, which keeps the noise opaque.
      noise.data[index] = index % 4 === 3 ? 255 : Math.random() * 256
    }
    context.putImageData(noise, 0, 0)
  }
  return canvas.toDataURL()
}

document.addEventListener('beforeinput', preventStrayUndo)
window.submissions = []
createRoot(document.getElementById('root')!).render(<Page url={drawTestImage()} />)
