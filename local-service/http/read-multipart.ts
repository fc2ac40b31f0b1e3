export interface FormPart {
  name: string
  /** Absent for a plain field. */
  fileName?: string
  mimeType?: string
  bytes: Buffer
}

/** The parts of a multipart form in their order; nothing for a body of another type. */
export function readMultipart(
  contentType: string | undefined,
  body: Buffer,
): FormPart[] | undefined {
  const boundary = /^multipart\/form-data;.*boundary="?([^";]+)"?/i.exec(contentType ?? '')?.[1]
  if (!boundary) return undefined
  const parts: FormPart[] = []
  const delimiter = Buffer.from(`\r\n--${boundary}`)
  let start = body.indexOf(`--${boundary}`)
  while (start >= 0) {
    const headStart = body.indexOf('\r\n', start) + 2
    const headEnd = body.indexOf('\r\n\r\n', headStart)
    const next = body.indexOf(delimiter, headEnd + 2)
    if (headStart < 2 || headEnd < 0 || next < 0) break
    parts.push(
      readPart(body.toString('utf8', headStart, headEnd), body.subarray(headEnd + 4, next)),
    )
    start = next + 2
  }
  return parts
}

function readPart(head: string, bytes: Buffer): FormPart {
  const fileName = /filename="([^"]*)"/i.exec(head)?.[1]
  return {
    name: /[; ]name="([^"]*)"/i.exec(head)?.[1] ?? '',
    ...(fileName !== undefined && { fileName: unescapeFileName(fileName) }),
    ...(fileName !== undefined && { mimeType: /content-type: *([^\r\n;]+)/i.exec(head)?.[1] }),
    bytes,
  }
}

// Form encoders write these three characters of a file name in this way.
function unescapeFileName(name: string): string {
  return name.replace(/%22/g, '"').replace(/%0D/gi, '\r').replace(/%0A/gi, '\n')
}
