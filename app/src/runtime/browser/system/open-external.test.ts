/*
 * Replaces xdg-open and the browser with shell scripts on a temporary PATH to show that
 * openExternal returns before its opener has finished. When xdg-open fails afterwards, the browser
 * is still started with the URL.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../../../testing/temporary-folder'
import { openExternal } from './open-external'

test.runIf(process.platform === 'linux')(
  'the installed browser opens a URL if xdg-open fails late',
  async () => {
    const folder = temporaryFolder()
    const install = (name: string, script: string) =>
      writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
    // Keeps running until the test creates the "fail" file, so the moment of failure is under the
    // test's control.
    install('xdg-open', `until [ -e "${folder}/fail" ]; do sleep 0.02; done; exit 4`)
    install('browser', `echo "$@" > "${folder}/opened"`)
    vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => {
      vi.useRealTimers()
      vi.unstubAllEnvs()
    })

    const opened = openExternal('https://web.example/login', join(folder, 'browser'))
    // 5000 ms passes the 3000 ms that a caller waits but not the 60,000 ms after which a running
    // opener counts as successful, so the later exit code 4 still matters.
    await vi.advanceTimersByTimeAsync(5000)
    await opened
    expect(existsSync(join(folder, 'opened'))).toBe(false)

    vi.useRealTimers()
    writeFileSync(join(folder, 'fail'), '')
    const openedUrl = () => readFileSync(join(folder, 'opened'), 'utf8')
    await vi.waitFor(() => expect(openedUrl()).toMatch(/https:\/\/web\.example\/login\n$/), 5000)
  },
)
