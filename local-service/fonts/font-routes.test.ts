/*
 * Starts the service on free ports, reads the font manifest with a session, then downloads each
 * listed font without cookies. This checks that the manifest and the file route agree.
 */
import { createHash } from 'node:crypto'
import { expect, it } from 'vitest'
import { startLocalService } from '../start-local-service'

it('serves every manifest font without a session, with the declared length and digest', async () => {
  const service = await startLocalService({ apiPort: 0, webPort: 0 })
  try {
    const cookies = Object.entries(service.control.createSession())
    const cookie = cookies.map(([name, value]) => `${name}=${value}`).join('; ')
    const response = await fetch(`${service.apiUrl}/api/v2/layer-fonts/manifest`, {
      headers: { cookie },
    })
    const { data } = await response.json()
    const sources = data.fonts.flatMap((font: { sources: unknown[] }) => font.sources)
    // Without this check an empty manifest would pass, since the loop below would have nothing to
    // compare.
    expect(sources.length).toBeGreaterThan(10)

    for (const { url, byte_length, sha256 } of sources) {
      const file = await fetch(url)
      expect(file.headers.get('content-length')).toBe(String(byte_length))
      const bytes = Buffer.from(await file.arrayBuffer())
      expect(createHash('sha256').update(bytes).digest('hex')).toBe(sha256)
    }
  } finally {
    // Runs after a failed expectation too, so the servers do not keep listening.
    await service.close()
  }
})
