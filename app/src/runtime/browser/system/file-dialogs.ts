import { mkdirSync } from 'node:fs'
import { basename, dirname, extname } from 'node:path'
import { uniquePathInDirectory } from '../../../files/unique-path'
import { type ProgramResult, runProgram } from './run-program'
import { utf8Locale } from './utf8-locale'

interface Dialog {
  command: string
  args: string[]
  environment?: Record<string, string>
}

export interface DialogSettings {
  /** The fallback folder when no dialog can be shown. */
  readonly downloads: string
  readonly interactive: boolean
  /** The process of the window that the dialog belongs to. */
  readonly windowProcess?: number | undefined
}

/** The exit code of the PowerShell script, which exits with 0 if the user cancels. */
const DIALOG_FAILED = 1
const ZENITY_FAILED = 255
/** AppleScript's error number when the user cancels. */
const USER_CANCELED = '(-128)'

/** The chosen folder, or null if the user canceled. */
export async function chooseFolder(
  title: string,
  { interactive, downloads, windowProcess }: DialogSettings,
): Promise<string | null> {
  const chosen = interactive ? await askUser(folderDialogs(title, windowProcess)) : undefined
  return chosen === undefined ? existing(downloads) : chosen
}

export async function chooseSaveFile(
  title: string,
  defaultPath: string,
  { interactive, downloads, windowProcess }: DialogSettings,
): Promise<string | null> {
  const chosen = interactive
    ? await askUser(saveDialogs(title, defaultPath, windowProcess))
    : undefined
  if (chosen === undefined) return uniquePathInDirectory(existing(downloads), basename(defaultPath))
  return chosen && withExtension(chosen, extname(defaultPath))
}

/** Only the Windows dialog adds a missing extension itself. */
function withExtension(path: string, extension: string): string {
  if (!extension || /\.[a-z][a-z\d]{1,4}$/i.test(path)) return path
  // The dialog did not ask about overwriting the file with the added extension.
  return uniquePathInDirectory(dirname(path), basename(path) + extension)
}

/** Returns null if the user canceled, and undefined if no dialog program is available. */
async function askUser(dialogs: Dialog[]): Promise<string | null | undefined> {
  const locale = await utf8Locale()
  for (const dialog of dialogs) {
    const result = await runProgram(dialog.command, dialog.args, {
      environment: { ...locale, ...dialog.environment },
      // A dialog that outlived the host would let the user save, but nothing would write the file.
      endsWithHost: true,
    })
    if (result && !cannotShow(result)) return result.output.replace(/\r?\n$/, '') || null
  }
  return undefined
}

/** Distinguishes a failed dialog from a canceled one, which also exits with an error code on Unix. */
function cannotShow({ code, errors }: ProgramResult): boolean {
  if (process.platform === 'win32') return code === DIALOG_FAILED
  if (process.platform === 'darwin') return code !== 0 && !errors.includes(USER_CANCELED)
  return (
    code === ZENITY_FAILED ||
    (code !== 0 && /cannot open display|could not connect to display/i.test(errors))
  )
}

function folderDialogs(title: string, windowProcess: number | undefined): Dialog[] {
  if (process.platform === 'darwin') {
    return [appleScript('POSIX path of (choose folder with prompt (item 1 of argv))', [title])]
  }
  if (process.platform === 'win32') {
    const script = `$dialog = New-Object System.Windows.Forms.FolderBrowserDialog
      $dialog.Description = $env:ORVANTA_TITLE
      if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.SelectedPath }`
    return [powerShell(script, windowProcess, { ORVANTA_TITLE: title })]
  }
  return [
    { command: 'zenity', args: ['--file-selection', '--directory', `--title=${title}`] },
    { command: 'kdialog', args: ['--title', title, '--getexistingdirectory'] },
  ]
}

function saveDialogs(
  title: string,
  defaultPath: string,
  windowProcess: number | undefined,
): Dialog[] {
  if (process.platform === 'darwin') {
    const choose =
      'POSIX path of (choose file name with prompt (item 1 of argv) default name (item 2 of argv))'
    return [appleScript(choose, [title, basename(defaultPath)])]
  }
  if (process.platform === 'win32') {
    const script = `$dialog = New-Object System.Windows.Forms.SaveFileDialog
      $dialog.Title = $env:ORVANTA_TITLE
      $dialog.InitialDirectory = [IO.Path]::GetDirectoryName($env:ORVANTA_PATH)
      $dialog.FileName = [IO.Path]::GetFileName($env:ORVANTA_PATH)
      $dialog.DefaultExt = $env:ORVANTA_EXTENSION
      $dialog.Filter = $env:ORVANTA_FILTER
      if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.FileName }`
    const extension = extname(defaultPath).slice(1)
    return [
      powerShell(script, windowProcess, {
        ORVANTA_TITLE: title,
        ORVANTA_PATH: defaultPath,
        ORVANTA_EXTENSION: extension,
        ORVANTA_FILTER: extension && `${extension.toUpperCase()}|*.${extension}`,
      }),
    ]
  }
  return [
    {
      command: 'zenity',
      args: [
        '--file-selection',
        '--save',
        // Always on since Zenity 4.
        '--confirm-overwrite',
        `--title=${title}`,
        `--filename=${defaultPath}`,
      ],
    },
    { command: 'kdialog', args: ['--title', title, '--getsavefilename', defaultPath] },
  ]
}

function appleScript(choose: string, args: string[]): Dialog {
  return { command: 'osascript', args: ['-e', `on run argv\nreturn ${choose}\nend run`, ...args] }
}

/**
 * Values go through the environment: PowerShell would parse arguments as part of the script. A
 * dialog without an owner would open behind the window, since only the process in the foreground
 * may bring a window to the front.
 */
function powerShell(
  script: string,
  windowProcess: number | undefined,
  values: Record<string, string>,
): Dialog {
  const setUp = `Add-Type -AssemblyName System.Windows.Forms
    [Console]::OutputEncoding = [Text.Encoding]::UTF8
    Add-Type -ReferencedAssemblies System.Windows.Forms -TypeDefinition '
      public class OwnerWindow : System.Windows.Forms.IWin32Window {
        public System.IntPtr Handle { get; set; }
      }'
    $window = (Get-Process -Id $env:ORVANTA_WINDOW_PROCESS).MainWindowHandle
    $owner = New-Object OwnerWindow -Property @{ Handle = $window }`
  // PowerShell continues after most errors. A dialog without its owner is better than none.
  const show = `try { ${script} } catch { exit ${DIALOG_FAILED} }\nexit 0`
  const args = ['-NoProfile', '-STA', '-Command', `${setUp}\n${show}`]
  const environment = { ...values, ORVANTA_WINDOW_PROCESS: String(windowProcess) }
  return { command: 'powershell', args, environment }
}

function existing(folder: string): string {
  mkdirSync(folder, { recursive: true })
  return folder
}
