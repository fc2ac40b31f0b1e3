/*
 * Asks the user for a folder or a save path through dialog programs of the operating system. Each
 * platform has a list of commands, which are tried in order until one gives an answer. Throughout,
 * null means that the user cancelled, while undefined means that nobody could be asked. Only the
 * latter falls back to the downloads folder.
 */
import { mkdirSync } from 'node:fs'
import { basename } from 'node:path'
import { uniquePathInDirectory } from '../../files/unique-path'
import { type ProgramOptions, type ProgramResult, runProgram } from './run-program'

interface Dialog {
  command: string
  args: string[]
  options?: ProgramOptions
}

export interface DialogSettings {
  /** Takes the files when nobody can be asked. */
  readonly downloads: string
  readonly canAsk: boolean
}

/** The chosen folder; null when the user cancelled. */
export async function chooseFolder(
  title: string,
  { canAsk, downloads }: DialogSettings,
): Promise<string | null> {
  const chosen = canAsk ? await askUser(folderDialogs(title)) : undefined
  // Compared with undefined, not by truthiness: a cancelled dialog gives null, which must not turn
  // into a choice of the downloads folder.
  return chosen === undefined ? existing(downloads) : chosen
}

export async function chooseSaveFile(
  title: string,
  proposedPath: string,
  { canAsk, downloads }: DialogSettings,
): Promise<string | null> {
  const chosen = canAsk ? await askUser(saveDialogs(title, proposedPath)) : undefined
  if (chosen !== undefined) return chosen
  // Keeps only the file name of the proposal: `/home/me/a.pdf` becomes a path for `a.pdf` in the
  // downloads folder.
  return uniquePathInDirectory(existing(downloads), basename(proposedPath))
}

/** Nothing when the machine has no program that could ask. */
async function askUser(dialogs: Dialog[]): Promise<string | null | undefined> {
  for (const { command, args, options } of dialogs) {
    const result = await runProgram(command, args, options)
    // Removes just the line break that ends the output, as a path may itself end in spaces. Output
    // `/tmp/a\n` gives `/tmp/a`; empty output, as after a cancel, gives null and stops the search,
    // so that no second dialog appears.
    if (result && !cannotShow(result)) return result.output.replace(/\r?\n$/, '') || null
  }
  return undefined
}

/** A cancelled dialog has nothing to complain about, one without a screen has. */
function cannotShow({ code, errors }: ProgramResult): boolean {
  return code !== 0 && /cannot open display|could not connect to display/i.test(errors)
}

function folderDialogs(title: string): Dialog[] {
  if (process.platform === 'darwin') {
    return [appleScript('POSIX path of (choose folder with prompt (item 1 of argv))', [title])]
  }
  if (process.platform === 'win32') {
    const script = `$dialog = New-Object System.Windows.Forms.FolderBrowserDialog
      $dialog.Description = $env:ORVANTA_TITLE
      if ($dialog.ShowDialog() -eq 'OK') { $dialog.SelectedPath }`
    return [powerShell(script, { ORVANTA_TITLE: title })]
  }
  // `kdialog` gets its turn only if `zenity` gives no result or finds no display.
  return [
    { command: 'zenity', args: ['--file-selection', '--directory', `--title=${title}`] },
    { command: 'kdialog', args: ['--title', title, '--getexistingdirectory'] },
  ]
}

function saveDialogs(title: string, proposedPath: string): Dialog[] {
  if (process.platform === 'darwin') {
    const choose =
      'POSIX path of (choose file name with prompt (item 1 of argv) default name (item 2 of argv))'
    // The dialog takes a default name, not a path, so the proposed folder is dropped here.
    return [appleScript(choose, [title, basename(proposedPath)])]
  }
  if (process.platform === 'win32') {
    const script = `$dialog = New-Object System.Windows.Forms.SaveFileDialog
      $dialog.Title = $env:ORVANTA_TITLE
      $dialog.InitialDirectory = [IO.Path]::GetDirectoryName($env:ORVANTA_PATH)
      $dialog.FileName = [IO.Path]::GetFileName($env:ORVANTA_PATH)
      if ($dialog.ShowDialog() -eq 'OK') { $dialog.FileName }`
    return [powerShell(script, { ORVANTA_TITLE: title, ORVANTA_PATH: proposedPath })]
  }
  return [
    {
      command: 'zenity',
      args: ['--file-selection', '--save', `--title=${title}`, `--filename=${proposedPath}`],
    },
    { command: 'kdialog', args: ['--title', title, '--getsavefilename', proposedPath] },
  ]
}

function appleScript(choose: string, args: string[]): Dialog {
  // The texts follow the script as arguments and reach it through `argv`, so quotes in a title
  // cannot break the script.
  return { command: 'osascript', args: ['-e', `on run argv\nreturn ${choose}\nend run`, ...args] }
}

/** Arguments behind a script would be read as part of it; the environment is not. */
function powerShell(script: string, environment: Record<string, string>): Dialog {
  // Without UTF-8 output, a chosen path with characters outside the console's code page would
  // arrive garbled.
  const setUp = `Add-Type -AssemblyName System.Windows.Forms
    [Console]::OutputEncoding = [Text.Encoding]::UTF8`
  // Windows Forms dialogs need a single-threaded apartment, hence `-STA`.
  const args = ['-NoProfile', '-STA', '-Command', `${setUp}\n${script}`]
  return { command: 'powershell', args, options: { environment } }
}

function existing(folder: string): string {
  // With `recursive`, a folder that already exists is no error, and missing parents are created
  // too.
  mkdirSync(folder, { recursive: true })
  return folder
}
