import { spawn } from 'node:child_process'

export interface ProgramResult {
  code: number
  output: string
  errors: string
}

export interface ProgramOptions {
  /** A program still running after this long counts as successful and may outlive the host. */
  detachAfterMs?: number
  /** Ends the program when the host exits. */
  endsWithHost?: boolean
  environment?: NodeJS.ProcessEnv
  /** Passes the arguments without quoting them. */
  windowsVerbatimArguments?: boolean
}

/** Runs a program without a shell. Resolves undefined if it is not installed. */
export function runProgram(
  command: string,
  args: readonly string[],
  { detachAfterMs, endsWithHost, environment, windowsVerbatimArguments }: ProgramOptions = {},
): Promise<ProgramResult | undefined> {
  return new Promise((resolve) => {
    const child = spawn(command, args, {
      stdio: ['ignore', 'pipe', 'pipe'],
      env: { ...process.env, ...environment },
      windowsVerbatimArguments,
      // The program gets its own process group, so that Ctrl+C does not close the user's browser.
      detached: detachAfterMs !== undefined && process.platform !== 'win32',
    })
    const end = () => child.kill()
    if (endsWithHost) process.once('exit', end)
    let output = ''
    let errors = ''
    child.stdout.setEncoding('utf8').on('data', (text) => {
      output += text
    })
    child.stderr.setEncoding('utf8').on('data', (text) => {
      errors += text
    })
    // A failed pipe only loses output; the "close" event still reports the result.
    for (const pipe of [child.stdout, child.stderr]) pipe.on('error', () => {})
    const settle = (result: ProgramResult | undefined) => {
      clearTimeout(timer)
      process.off('exit', end)
      child.unref()
      resolve(result)
    }
    const timer =
      detachAfterMs && setTimeout(() => settle({ code: 0, output, errors }), detachAfterMs)
    child.on('error', () => settle(undefined))
    child.once('close', (code) => settle({ code: code ?? 1, output, errors }))
  })
}
