import { DefaultThemeColors } from './tables/color-palette'

type ThemeMap = ReadonlyMap<string, string>

export interface ResolvedConverterOptions {
  /** `colors` names further colors. `spacing` has no effect: a step is always 0.25rem. */
  readonly theme: { readonly spacing: ThemeMap; readonly colors: ThemeMap }
  /** Allows classes such as `w-[13px]`. */
  readonly allowArbitraryValues: boolean
  /** Allows classes such as `[mask-border:none]`. */
  readonly allowArbitraryProperties: boolean
  readonly compression: 'safe' | 'none'
  readonly sort: 'grouped' | 'input'
  /** Has no effect: only a declaration's own priority marks its class. */
  readonly important: boolean
  readonly colorMatch: 'exact' | 'none'
  /** "all" also allows quarter steps, such as `mt-1.5`. */
  readonly numericMultipliers: 'integer' | 'all'
}

export interface TailwindConverterOptions extends Partial<Omit<ResolvedConverterOptions, 'theme'>> {
  readonly theme?: {
    readonly spacing?: Readonly<Record<string, string>>
    readonly colors?: Readonly<Record<string, string>>
  }
}

const DefaultConverterTheme = { spacing: new Map<string, string>(), colors: DefaultThemeColors }

export function resolveConverterOptions(
  options: TailwindConverterOptions = {},
): ResolvedConverterOptions {
  return {
    theme: {
      spacing: overlay(DefaultConverterTheme.spacing, options.theme?.spacing),
      colors: overlay(DefaultConverterTheme.colors, options.theme?.colors),
    },
    allowArbitraryValues: options.allowArbitraryValues ?? true,
    allowArbitraryProperties: options.allowArbitraryProperties ?? true,
    compression: options.compression ?? 'safe',
    sort: options.sort ?? 'grouped',
    important: options.important ?? false,
    colorMatch: options.colorMatch ?? 'exact',
    numericMultipliers: options.numericMultipliers ?? 'integer',
  }
}

function overlay(defaults: ThemeMap, entries: Readonly<Record<string, string>> = {}): ThemeMap {
  return new Map([...defaults, ...Object.entries(entries)])
}
