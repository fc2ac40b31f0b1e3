/**
 * Turns a script into two ordered lists of font family names: one of families that may be
 * installed on the user's platform, and one of web families to download. The platform is read from
 * the user agent, and a language tag can be narrowed down to a CJK script beforehand. The tables
 * are constants and nothing here loads a font, so a listed family may well be absent and callers
 * have to work down the list.
 */
type CjkScript = 'cjk-sc' | 'cjk-tc' | 'cjk-jp' | 'cjk-kr'
export type FallbackScript = CjkScript | 'arabic'
/** "cjk" stands for any of the CJK scripts. */
export type FallbackPackScript = FallbackScript | 'cjk'

/** The families to try for a script, in order of preference. */
export interface FallbackPack {
  script: FallbackPackScript
  localFamilies: readonly string[]
  remoteFamilies: readonly string[]
}

type FamilySource = 'macos' | 'windows' | 'linux' | 'remote'

/**
 * Shared by the three platform columns, so the user agent makes no difference to the local Arabic
 * list.
 */
const LOCAL_ARABIC_FAMILIES = [
  'Noto Naskh Arabic',
  'Noto Sans Arabic',
  'Geeza Pro',
  'Arial',
  'Tahoma',
  'Amiri',
]

/**
 * Each list puts the script's own fonts first and then fonts of other scripts that share Han
 * characters. For Korean on Windows that is Malgun Gothic, then Microsoft YaHei, then Yu Gothic.
 * Reordering a list changes which font wins.
 */
const FALLBACK_FAMILIES: Record<FallbackPackScript, Record<FamilySource, readonly string[]>> = {
  cjk: {
    macos: [
      'PingFang SC',
      'PingFang TC',
      'Hiragino Sans',
      'Apple SD Gothic Neo',
      'Heiti SC',
      'Heiti TC',
    ],
    windows: [
      'Microsoft YaHei',
      'Microsoft YaHei UI',
      'Microsoft JhengHei',
      'Yu Gothic',
      'Malgun Gothic',
      'SimHei',
      'SimSun',
    ],
    linux: [
      'Noto Sans CJK SC',
      'Noto Sans CJK TC',
      'Noto Sans CJK JP',
      'Noto Sans CJK KR',
      'WenQuanYi Micro Hei',
      'Droid Sans Fallback',
    ],
    remote: ['Noto Sans SC', 'Noto Sans TC', 'Noto Sans JP', 'Noto Sans KR'],
  },
  'cjk-sc': {
    macos: ['PingFang SC', 'Heiti SC', 'PingFang TC', 'Hiragino Sans'],
    windows: ['Microsoft YaHei', 'Microsoft YaHei UI', 'SimHei', 'SimSun'],
    linux: ['Noto Sans CJK SC', 'WenQuanYi Micro Hei', 'Droid Sans Fallback'],
    remote: ['Noto Sans SC'],
  },
  'cjk-tc': {
    macos: ['PingFang TC', 'Heiti TC', 'PingFang SC', 'Hiragino Sans'],
    windows: ['Microsoft JhengHei', 'Microsoft YaHei', 'Microsoft YaHei UI', 'SimSun'],
    linux: ['Noto Sans CJK TC', 'Noto Sans CJK SC', 'Droid Sans Fallback'],
    remote: ['Noto Sans TC', 'Noto Sans SC'],
  },
  'cjk-jp': {
    macos: ['Hiragino Sans', 'PingFang SC', 'PingFang TC'],
    windows: ['Yu Gothic', 'Microsoft YaHei', 'Microsoft JhengHei'],
    linux: ['Noto Sans CJK JP', 'Noto Sans CJK SC', 'Droid Sans Fallback'],
    remote: ['Noto Sans JP', 'Noto Sans SC'],
  },
  'cjk-kr': {
    macos: ['Apple SD Gothic Neo', 'PingFang SC', 'Hiragino Sans'],
    windows: ['Malgun Gothic', 'Microsoft YaHei', 'Yu Gothic'],
    linux: ['Noto Sans CJK KR', 'Noto Sans CJK SC', 'Droid Sans Fallback'],
    remote: ['Noto Sans KR', 'Noto Sans SC'],
  },
  arabic: {
    macos: LOCAL_ARABIC_FAMILIES,
    windows: LOCAL_ARABIC_FAMILIES,
    linux: LOCAL_ARABIC_FAMILIES,
    remote: ['Noto Naskh Arabic', 'Noto Sans Arabic'],
  },
}

const TRADITIONAL_CHINESE_SUBTAGS = ['hant', 'tw', 'hk', 'mo']

/**
 * Returns the table's own arrays, not copies. For 'cjk-jp' and an agent containing "Windows", the
 * local list starts with Yu Gothic and the remote list is Noto Sans JP, Noto Sans SC.
 */
export function fallbackPackFor(script: FallbackPackScript, userAgent = ''): FallbackPack {
  const families = FALLBACK_FAMILIES[script]
  return { script, localFamilies: families[platformOf(userAgent)], remoteFamilies: families.remote }
}

/** The CJK script that a language tag such as "zh-Hant" or "ja_JP" is written in. */
export function localeCjkScript(languageTag: string | null | undefined): CjkScript | null {
  // Both separators are accepted and case is ignored. A null or undefined tag matches none of the
  // languages below and gives null.
  const [language, ...subtags] = (languageTag ?? '').toLowerCase().split(/[-_]/)
  if (language === 'ja') return 'cjk-jp'
  if (language === 'ko') return 'cjk-kr'
  if (language !== 'zh') return null
  // "zh-Hant" and "zh_TW" give 'cjk-tc', while "zh-CN" and a bare "zh" fall through to 'cjk-sc'.
  return subtags.some((tag) => TRADITIONAL_CHINESE_SUBTAGS.includes(tag)) ? 'cjk-tc' : 'cjk-sc'
}

function platformOf(userAgent: string): FamilySource {
  // Anything that mentions neither word, Android included, gets the Linux list.
  if (userAgent.includes('Mac')) return 'macos'
  return userAgent.includes('Windows') ? 'windows' : 'linux'
}
