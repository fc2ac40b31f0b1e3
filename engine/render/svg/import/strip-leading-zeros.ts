// "e" is part of a number.
const COMMAND_WITH_ARGUMENTS = /[a-df-z][^a-df-z]*/gi
const LEADING_ZEROS = /(?<![\d.])0+(?=\d)/g
const ARC_NUMBER = /[\s,]*[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?/iy
const ARC_FLAG = /[\s,]*[01]/y
const ARC_ARGUMENTS = 7

/** SVG allows a number such as "0100", at which svgpath's parser stops. */
export function stripLeadingZeros(pathData: string): string {
  return pathData.replace(COMMAND_WITH_ARGUMENTS, (command) =>
    /^a/i.test(command) ? stripInArc(command) : command.replace(LEADING_ZEROS, ''),
  )
}

/** An arc's two flags need no separator: "01100" can be the flags 0 and 1 and the number 100. */
function stripInArc(command: string): string {
  let result = command.charAt(0)
  let end = 1
  for (let index = 0; ; index++) {
    const isFlag = [3, 4].includes(index % ARC_ARGUMENTS)
    const pattern = isFlag ? ARC_FLAG : ARC_NUMBER
    pattern.lastIndex = end
    const argument = pattern.exec(command)?.[0]
    if (argument === undefined) return result + command.slice(end)
    result += isFlag ? argument : ` ${argument.replace(LEADING_ZEROS, '')}`
    end = pattern.lastIndex
  }
}
