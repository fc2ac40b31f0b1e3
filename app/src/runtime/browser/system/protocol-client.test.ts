/*
 * Registers a link scheme on Linux and reads back what was written: the default in mimeapps.list
 * and the Exec line of the desktop entry.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../testing/temporary-folder'
import { registerExternalProtocolClient } from './protocol-client'

test.runIf(process.platform === 'linux')(
  'becomes the default application, as GNOME requires',
  async ({ skip }) => {
    const folder = temporaryFolder()
    // The desktop entry goes below XDG_DATA_HOME and the default below XDG_CONFIG_HOME. Pointing
    // both at the temporary folder leaves the user's real associations alone.
    const environment = { ...process.env, XDG_CONFIG_HOME: folder, XDG_DATA_HOME: folder }
    const client = { scheme: 'orvanta', command: ['/usr/bin/true'], icon: '' }
    if (!(await registerExternalProtocolClient(client, environment))) {
      skip('xdg-mime is not installed.')
    }
    const defaults = readFileSync(join(folder, 'mimeapps.list'), 'utf8')
    expect(defaults).toContain('x-scheme-handler/orvanta=orvanta-ai.desktop')
  },
)

test.runIf(process.platform === 'linux')(
  'quotes only arguments with reserved characters',
  async () => {
    const folder = temporaryFolder()
    const environment = { ...process.env, XDG_CONFIG_HOME: folder, XDG_DATA_HOME: folder }
    const command = ['/opt/设计/node', '/opt/a b/$100%.js']
    await registerExternalProtocolClient({ scheme: 'orvanta', command, icon: '' }, environment)
    const entry = readFileSync(join(folder, 'applications/orvanta-ai.desktop'), 'utf8')
    // The first path has no reserved character and stays bare. In the second, "$" becomes "\$" and
    // its backslash is then doubled, while "%" becomes "%%" so that it does not start a field code
    // like %u.
    expect(entry).toContain(String.raw`Exec=/opt/设计/node "/opt/a b/\\$100%%.js" %u`)
  },
)
