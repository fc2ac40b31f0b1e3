/*
 * Publishes a manifest of the layer fonts and serves the files it links to. Both routes work from
 * `FONT_FACES`: the manifest builds each link from a file's base name, and the file route finds
 * the face by that same name. Lengths and digests are computed on first use and kept for as long
 * as these routes exist.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { notFound } from '../http/http-error'
import type { Route } from '../http/route'
import { FONT_FACES, type FontFace, type FontFamily } from './font-faces'

/** The fonts are served under /static, which needs no session. */
const FONT_FOLDER = '/static/layer-fonts'

/**
 * `family` must equal the family in `FONT_FACES`, as it selects the faces; the order here is the
 * manifest's order.
 */
const FAMILIES: readonly { family: FontFamily; id: string; name: string; fallback: string }[] = [
  { family: 'Noto Serif SC', id: 'noto-serif-sc', name: '思源宋体', fallback: 'serif' },
  { family: 'Noto Sans SC', id: 'noto-sans-sc', name: '思源黑体', fallback: 'sans-serif' },
  { family: 'Inter', id: 'inter', name: 'Inter', fallback: 'sans-serif' },
]

interface Fingerprint {
  byte_length: number
  sha256: string
}

export function fontRoutes(): Route[] {
  const fingerprints = new Map<string, Fingerprint>()

  return [
    {
      method: 'GET',
      pattern: '/api/v2/layer-fonts/manifest',
      // Links use the host the client called, so they work on whichever port the service listens.
      handle: ({ headers }) => ({
        data: {
          version: '1',
          fonts: FAMILIES.map((entry) => font(entry, `http://${headers.host}`)),
        },
      }),
    },
    {
      method: 'GET',
      pattern: `${FONT_FOLDER}/:name`,
      async handle({ params }) {
        // The name is compared with known files and never joined into a path, so other names give
        // a 404. Base names must therefore be unique across the packages.
        const face = FONT_FACES.find(({ file }) => basename(file) === params.name)
        if (!face) throw notFound('这个字体')
        const body = await readFile(face.file)
        return {
          headers: {
            'Content-Type': 'font/ttf',
            'Content-Length': String(body.length),
            'Cache-Control': 'public, max-age=31536000, immutable',
            'Access-Control-Allow-Origin': '*',
          },
          body,
        }
      },
    },
  ]

  // Inter has six sources but four weights, because its italics repeat 400 and 700; the set
  // removes those duplicates.
  function font({ family, id, name, fallback }: (typeof FAMILIES)[number], origin: string) {
    const faces = FONT_FACES.filter((face) => face.family === family)
    return {
      id,
      family,
      display_name: name,
      fallback,
      license: 'OFL-1.1',
      weights: [...new Set(faces.map((face) => face.weight))],
      sources: faces.map((face) => ({
        weight: face.weight,
        style: face.italic ? 'italic' : 'normal',
        url: `${origin}${FONT_FOLDER}/${basename(face.file)}`,
        ...fingerprint(face),
      })),
    }
  }

  // Reads synchronously, so the first manifest request loads each font file once and later ones
  // reuse the result. A file replaced while the service runs would keep its old digest.
  function fingerprint({ file }: FontFace): Fingerprint {
    const known = fingerprints.get(file)
    if (known) return known
    const bytes = readFileSync(file)
    const made = {
      byte_length: bytes.length,
      sha256: createHash('sha256').update(bytes).digest('hex'),
    }
    fingerprints.set(file, made)
    return made
  }
}
