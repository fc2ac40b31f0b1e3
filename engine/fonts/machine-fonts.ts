import { hasWindow } from '../document/records/has-window'
import { parseFontStyleName } from '../document/text/font-style-name'
import { type FaceData, faceKey, familyNameVariants, isMachineFamily } from './face'
import { isVariableFontFile } from './font-file-probe'

/** One face installed on the user's machine. */
export interface MachineFontEntry {
  family: string
  fullName: string
  style: string
  postscriptName: string
}

export type LocalFontAccessState = 'prompt' | 'granted' | 'denied' | 'unsupported'

export interface FindLocalFontOptions {
  allowVariable?: boolean
}

/** The Local Font Access API's `FontData`. */
export interface LocalFontData extends MachineFontEntry {
  blob(): Promise<Blob>
}

type QueryLocalFonts = () => Promise<LocalFontData[]>

declare global {
  interface Window {
    queryLocalFonts?: QueryLocalFonts
  }
}

/** The installed fonts, behind the page's "local-fonts" permission. */
export class MachineFonts {
  accessState: LocalFontAccessState = hasWindow ? 'prompt' : 'unsupported'
  private entries: MachineFontEntry[] | null = null

  constructor(
    private readonly query = hasWindow ? window.queryLocalFonts?.bind(window) : undefined,
  ) {}

  /** The last enumeration. Asks for access if there is none yet. */
  async list(): Promise<MachineFontEntry[]> {
    return this.entries ?? this.requestAccess()
  }

  async requestAccess(): Promise<MachineFontEntry[]> {
    try {
      this.entries = distinctEntries((await this.query?.()) ?? [])
      this.accessState = this.query ? 'granted' : 'unsupported'
    } catch {
      // The error is not rethrown: callers show `accessState`.
      this.entries = []
      this.accessState = 'denied'
    }
    return this.entries
  }

  /** Reads an installed face. Never prompts: without granted access there is none. */
  async find(
    family: string,
    style?: string,
    { allowVariable = false }: FindLocalFontOptions = {},
  ): Promise<FaceData | null> {
    if (isMachineFamily(family) || !this.query || this.accessState !== 'granted') return null
    try {
      const entry = matchMachineFace(await this.query(), family, style)
      if (!entry) return null
      const bytes = new Uint8Array(await (await entry.blob()).arrayBuffer())
      return allowVariable || !isVariableFontFile(bytes) ? bytes : null
    } catch (error) {
      console.warn(`Local font access failed for "${family}" ${style ?? ''}:`, error)
      return null
    }
  }
}

/** Finds the face of that weight and slant. Without a style, any face of the family will do. */
export function matchMachineFace<Entry extends MachineFontEntry>(
  entries: readonly Entry[],
  family: string,
  style?: string,
): Entry | undefined {
  const target = parseFontStyleName(style)
  for (const name of familyNameVariants(family)) {
    const faces = entries.filter((entry) => entry.family === name)
    const sameSlant = faces.filter(
      (face) => parseFontStyleName(face.style).italic === target.italic,
    )
    const match =
      faces.find((face) => face.style === style) ??
      sameSlant.find((face) => parseFontStyleName(face.style).weight === target.weight) ??
      (style ? undefined : (sameSlant[0] ?? faces[0]))
    if (match) return match
  }
  return undefined
}

function distinctEntries(fonts: readonly LocalFontData[]): MachineFontEntry[] {
  const entries = new Map<string, MachineFontEntry>()
  for (const { family, fullName, style, postscriptName } of fonts) {
    const key = faceKey(family, style)
    if (!entries.has(key)) entries.set(key, { family, fullName, style, postscriptName })
  }
  return [...entries.values()]
}
