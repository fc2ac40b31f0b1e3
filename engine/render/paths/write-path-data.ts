/*
 * Turns command blobs, vector networks, rounded rectangles and ellipse arcs into SVG path strings.
 * Every number goes through `command`, which rounds it. A network is written by `appendChain` into
 * a sink that collects strings, so its chains are ordered and closed by the same rules as the path
 * that `vectorStrokePath` builds.
 */
import type { SceneNode } from '../../document/records/scene-node'
import type { VectorNetwork } from '../../document/records/vector-network'
import { readBlobCommands } from './commands-blob'
import { cornerRadii } from './corners'
import type { PathSink } from './path-sink'
import { appendChain, branchChains } from './stroke-path'

const DEFAULT_DECIMALS = 2
/**
 * A letter's position is its opcode: 0 closes, 1 moves, 2 draws a line, 3 a quadratic and 4 a
 * cubic.
 */
const LETTERS_BY_OPCODE = 'ZMLQC'
/**
 * The slack of 0.001 radians lets a sweep that falls just short of a full turn through float error
 * still count as one.
 */
const FULL_TURN = 2 * Math.PI - 0.001

/** Rounds halves upward and never returns minus zero. */
export function roundTo(value: number, decimals = DEFAULT_DECIMALS): number {
  const factor = 10 ** decimals
  // Math.round(-0.1) is -0, and adding 0 makes it 0, as happens to -0.001 at two decimals.
  return Math.round(value * factor) / factor + 0
}

function command(letter: string, args: readonly number[], decimals = DEFAULT_DECIMALS): string {
  return letter + args.map((value) => roundTo(value, decimals)).join(' ')
}

export function commandsBlobToPathData(blob: Uint8Array, decimals = DEFAULT_DECIMALS): string {
  let data = ''
  for (const { opcode, args } of readBlobCommands(blob)) {
    data += command(LETTERS_BY_OPCODE.charAt(opcode), args, decimals)
  }
  return data
}

/** One path string per region, plus one for the segments outside all regions, if any. */
export function vectorNetworkToPathData(
  network: VectorNetwork,
  decimals = DEFAULT_DECIMALS,
): string[] {
  const write = (chains: readonly number[][]) => {
    const commands: string[] = []
    const sink = pathDataSink(commands, decimals)
    for (const chain of chains) appendChain(sink, network, chain)
    return commands.join('')
  }
  // A region without loops still yields an empty string, so the strings keep the indices of
  // `network.regions`.
  const regions = network.regions.map(({ loops }) => write(loops))
  // Without branches this is an empty string, and no entry is added for it.
  const branches = write(branchChains(network))
  return branches ? [...regions, branches] : regions
}

function pathDataSink(commands: string[], decimals: number): PathSink {
  const writer =
    (letter: string) =>
    (...args: number[]) => {
      commands.push(command(letter, args, decimals))
    }
  return { moveTo: writer('M'), lineTo: writer('L'), cubicTo: writer('C'), close: writer('Z') }
}

/** Ignores corner smoothing. */
export function roundedRectPathData(node: SceneNode): string {
  const { width: w, height: h } = node
  const [topLeft, topRight, bottomRight, bottomLeft] = cornerRadii(node)
  // Radii of 80 and 120 on a side of 100 give 0.5, so they become 40 and 60. Two zero radii on a
  // zero side give 1, not 0 / 0.
  const shrink = (side: number, radii: number) => (radii > side ? side / radii : 1)
  // Like the canvas: when two corners don't fit on a side, all four shrink by the same factor.
  const scale = Math.min(
    shrink(w, topLeft + topRight),
    shrink(w, bottomLeft + bottomRight),
    shrink(h, topLeft + bottomLeft),
    shrink(h, topRight + bottomRight),
  )
  const [tl, tr, br, bl] = [
    topLeft * scale,
    topRight * scale,
    bottomRight * scale,
    bottomLeft * scale,
  ]
  // A zero radius needs no arc, because the line before it already ends at the box corner.
  const corner = (r: number, x: number, y: number) =>
    r > 0 ? command('A', [r, r, 0, 0, 1, x, y]) : ''
  return [
    command('M', [tl, 0]),
    command('L', [w - tr, 0]),
    corner(tr, w, tr),
    command('L', [w, h - br]),
    corner(br, w - br, h),
    command('L', [bl, h]),
    corner(bl, 0, h - bl),
    command('L', [0, tl]),
    corner(tl, tl, 0),
    'Z',
  ].join('')
}

export function ellipseArcPathData(node: SceneNode): string {
  if (!node.arcData) return ''
  const { startingAngle: start, endingAngle: end, innerRadius } = node.arcData
  const [rx, ry] = [node.width / 2, node.height / 2]
  const point = (ratio: number, angle: number) => [
    rx + rx * ratio * Math.cos(angle),
    ry + ry * ratio * Math.sin(angle),
  ]
  const arc = (ratio: number, large: number, sweep: number, toAngle: number) =>
    command('A', [rx * ratio, ry * ratio, 0, large, sweep, ...point(ratio, toAngle)])
  // An SVG arc that ends where it starts draws nothing, so a full turn takes two.
  const ellipse = (ratio: number, sweep: number) =>
    `${command('M', point(ratio, Math.PI))}${arc(ratio, 1, sweep, 0)}${arc(ratio, 1, sweep, Math.PI)}Z`

  const angle = Math.abs(end - start)
  // The hole runs against the outer ellipse, so the nonzero winding rule leaves it empty.
  if (angle >= FULL_TURN) return ellipse(1, 1) + (innerRadius > 0 ? ellipse(innerRadius, 0) : '')

  const large = angle > Math.PI ? 1 : 0
  const sweep = end > start ? 1 : 0
  const outer = command('M', point(1, start)) + arc(1, large, sweep, end)
  if (innerRadius <= 0) return `${outer}${command('L', [rx, ry])}Z`
  // The ring's inner edge is traced back from `end` to `start`, hence the flipped sweep. From 0 to
  // 1.5π the outer arc has large 1 and sweep 1, the inner one large 1 and sweep 0.
  return `${outer}${command('L', point(innerRadius, end))}${arc(innerRadius, large, 1 - sweep, start)}Z`
}
