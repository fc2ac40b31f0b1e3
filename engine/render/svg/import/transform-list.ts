/*
 * Turns the text of an SVG transform list into one matrix by multiplying in its functions from
 * left to right. The inner functions throw a SyntaxError for whatever they can't use, and
 * transformListMatrix catches it. A list therefore applies in full or not at all.
 */
import { Matrix3 } from '../../../document/geometry/matrix3'
import { toRadians } from '../../../document/geometry/rotation'

const TRANSFORM_FUNCTION = /[\s,]*([a-zA-Z]+)\s*\(([^()]*)\)/gy
const NUMBER = /[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?/gi
const ONLY_SEPARATORS = /^[\s,]*$/

/** The matrix of an SVG transform list; the identity, with a warning, when any of it is unusable. */
export function transformListMatrix(list: string | null): Matrix3 {
  if (list === null || list.trim() === 'none') return Matrix3.identity()
  try {
    return parseTransformList(list)
  } catch (error) {
    console.warn('Ignoring unsupported SVG transform:', list, error)
    return Matrix3.identity()
  }
}

// svgpath's parser won't do: it skips what it doesn't know, and is quadratic on white space.
function parseTransformList(list: string): Matrix3 {
  let matrix = Matrix3.identity()
  let end = 0
  for (const [call, name = '', args = ''] of list.matchAll(TRANSFORM_FUNCTION)) {
    // The new matrix goes on the right, so "translate(20,10)rotate(15)" rotates a point before
    // moving it.
    matrix = Matrix3.multiply(matrix, functionMatrix(name, parseArguments(args)))
    end += call.length
  }
  // The sticky regex stops at the first text that isn't a function call, which is where `end` then
  // points.
  if (!ONLY_SEPARATORS.test(list.slice(end))) throw new SyntaxError(`Unexpected text at ${end}`)
  return matrix
}

function parseArguments(text: string): number[] {
  // "120-4" passes as 120 and -4, but "10px" leaves "px" behind.
  if (!ONLY_SEPARATORS.test(text.replace(NUMBER, ''))) throw new SyntaxError('Expected numbers')
  return (text.match(NUMBER) ?? []).map(Number)
}

function functionMatrix(name: string, args: readonly number[]): Matrix3 {
  const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] = args
  // With the count in the key, a rotate with two arguments throws.
  switch (`${name}/${args.length}`) {
    case 'matrix/6':
      // SVG lists the values by column, the matrix by row.
      return [a, c, e, b, d, f, 0, 0, 1]
    case 'translate/1':
    case 'translate/2':
      return Matrix3.translated(a, b)
    case 'scale/1':
      return Matrix3.scaled(a, a)
    case 'scale/2':
      return Matrix3.scaled(a, b)
    case 'rotate/1':
    case 'rotate/3':
      return Matrix3.rotated(toRadians(a), b, c)
    case 'skewX/1':
      return [1, Math.tan(toRadians(a)), 0, 0, 1, 0, 0, 0, 1]
    case 'skewY/1':
      return [1, 0, 0, Math.tan(toRadians(a)), 1, 0, 0, 0, 1]
    default:
      throw new SyntaxError(`No transform "${name}" takes ${args.length} arguments`)
  }
}
