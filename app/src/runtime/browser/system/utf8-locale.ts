import { runProgram } from './run-program'

/**
 * Environment variables for a program that handles Chinese texts or file names. On Linux it needs a
 * UTF-8 locale, and the user's may be another one, or not installed.
 */
export async function utf8Locale(): Promise<NodeJS.ProcessEnv> {
  if (process.platform !== 'linux') return {}
  const characterMap = (await runProgram('locale', ['charmap']))?.output.trim()
  if (characterMap === 'UTF-8') return {}
  const { LANGUAGE, LC_ALL } = process.env
  // The user's LC_ALL may also have set the language.
  return { LC_ALL: 'C.UTF-8', LANGUAGE: LANGUAGE || LC_ALL }
}
