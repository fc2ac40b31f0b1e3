// biome-ignore lint/suspicious/noControlCharactersInRegex: file systems reject them
const FORBIDDEN_CHARACTERS = /[\\/:*?"<>|\u0000-\u001f]/g
const MAX_NAME_LENGTH = 80

export function psdFileName(projectName: string): string {
  const name = projectName
    .trim()
    .replace(FORBIDDEN_CHARACTERS, '-')
    .replace(/\s+/g, ' ')
    .slice(0, MAX_NAME_LENGTH)
  return `${name || 'Orvanta图层项目'}.psd`
}
