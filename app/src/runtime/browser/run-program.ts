import { spawn } from 'node:child_process'

export interface ProgramResult {
  code: number
  output: string
  errors: string
}

export interface ProgramOptions {
  /** A program that runs on after this time counts as successful, and outlives the application. */
  acceptedAfterMs?: number
  environment?: NodeJS.ProcessEnv
}

/** Runs a program of the system, never through a shell. Nothing when it isn't installed. */
export function runProgram(
  command: string,
  args: readonly string[],
  { acceptedAfterMs, environment }: ProgramOptions = {},
): Promise<ProgramResult | undefined> {
  return new Promise((resolve) => {
    const child = spawn(command, args, {
      stdio: ['ignore', 'pipe', 'pipe'],
      env: { ...process.env, ...environment },
      // Ctrl+C in the terminal is not meant for the user's browser.
      detached: acceptedAfterMs !== undefined && process.platform !== 'win32',
    })
    let output = ''
    let errors = ''
    child.stdout.setEncoding('utf8').on('data', (text) => {
      output += text
    })
    child.stderr.setEncoding('utf8').on('data', (text) => {
      errors += text
    })
    const settle = (result: ProgramResult | undefined) => {
      clearTimeout(timer)
      child.unref()
      resolve(result)
    }
    const timer =
      acceptedAfterMs && setTimeout(() => settle({ code: 0, output, errors }), acceptedAfterMs)
    child.once('error', () => settle(undefined))
    child.once('close', (code) => settle({ code: code ?? 1, output, errors }))
  })
}
