import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { temporaryFolder } from '../../app/src/testing/temporary-folder'
import { HOST_ENTRY } from '../support/launch-application'

test.runIf(process.platform === 'linux')(
  'SIGTERM ends a host that waits for the keyring',
  async () => {
    const folder = temporaryFolder()
    const storedSession = { encoding: 'safeStorage', cookies: 'AAAA' }
    writeFileSync(join(folder, 'remote-api-cookies.json'), JSON.stringify(storedSession))
    // A D-Bus that never responds blocks the caller just as an unlock prompt does.
    const bus = createServer().listen(join(folder, 'bus'))
    onTestFinished(() => void bus.close())
    const host = spawn(process.execPath, [HOST_ENTRY], {
      stdio: 'ignore',
      env: {
        ORVANTA_RUNTIME_USER_DATA: folder,
        // The host never gets as far as launching a browser on this display.
        ORVANTA_RUNTIME_BROWSER: process.execPath,
        DISPLAY: ':99',
        DBUS_SESSION_BUS_ADDRESS: `unix:path=${join(folder, 'bus')}`,
        XDG_DATA_HOME: folder,
        PATH: folder,
      },
    })
    onTestFinished(() => void host.kill('SIGKILL'))
    await once(bus, 'connection')

    host.kill('SIGTERM')

    await expect.poll(() => host.signalCode).toBe('SIGTERM')
  },
)
