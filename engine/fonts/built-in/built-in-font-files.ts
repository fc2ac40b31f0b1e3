const INTER = '@expo-google-fonts/inter'
const NASKH = '@expo-google-fonts/noto-naskh-arabic'

/** The URL path of each built-in face, by face key. */
export const builtInFontFiles: Readonly<Record<string, string>> = {
  'Inter|Regular': '/Inter-Regular.ttf',
  'Inter|Medium': '/Inter-Medium.ttf',
  'Inter|SemiBold': '/Inter-SemiBold.ttf',
  'Inter|Bold': '/Inter-Bold.ttf',
  'Inter|ExtraBold': '/Inter-ExtraBold.ttf',
  'Noto Naskh Arabic|Regular': '/NotoNaskhArabic-Regular.ttf',
}

/** The npm package file behind each URL path: the built-in faces and their licenses. */
export const BUILT_IN_FONT_SOURCES: Readonly<Record<string, string>> = {
  '/Inter-Regular.ttf': `${INTER}/400Regular/Inter_400Regular.ttf`,
  '/Inter-Medium.ttf': `${INTER}/500Medium/Inter_500Medium.ttf`,
  '/Inter-SemiBold.ttf': `${INTER}/600SemiBold/Inter_600SemiBold.ttf`,
  '/Inter-Bold.ttf': `${INTER}/700Bold/Inter_700Bold.ttf`,
  '/Inter-ExtraBold.ttf': `${INTER}/800ExtraBold/Inter_800ExtraBold.ttf`,
  '/Inter-LICENSE.txt': `${INTER}/LICENSE_FONT`,
  '/NotoNaskhArabic-Regular.ttf': `${NASKH}/400Regular/NotoNaskhArabic_400Regular.ttf`,
  '/NotoNaskhArabic-LICENSE.txt': `${NASKH}/LICENSE_FONT`,
}

/** Reads a file of an installed npm package. Node only. */
export function readPackageFile(specifier: string): Promise<Uint8Array> {
  // Unlike an import, getBuiltinModule hides the Node module from bundlers.
  const require = process.getBuiltinModule('node:module').createRequire(import.meta.url)
  return process.getBuiltinModule('node:fs/promises').readFile(require.resolve(specifier))
}
