/*
 * Draws the coach's pictures by composing SVG text and letting sharp render it as JPEG, so no
 * image files have to be kept. Each exported function returns a promise of the finished bytes.
 */
import sharp from 'sharp'
import { landscapeDrawing, type Scene } from '../../views/seed/landscapes'
import type { Template } from './catalogue'

const svg = (width: number, height: number, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${content}</svg>`

/**
 * The drawing goes in as a buffer because sharp would take a string for a file path.
 */
const jpeg = (drawing: string) => sharp(Buffer.from(drawing)).jpeg({ quality: 90 }).toBuffer()

export const programPicture = (scene: Scene) => jpeg(landscapeDrawing(scene, 3))

export function portrait({ ground, skin, hair, shirt }: Record<string, string>) {
  // Later shapes cover earlier ones: the face hides all but the rim of the hair. The shirt's
  // centre lies below the lower edge, so only its top, from 118 down, is seen.
  const shapes = `<rect width="160" height="160" fill="${ground}"/>
    <ellipse cx="80" cy="66" rx="40" ry="42" fill="${hair}"/>
    <ellipse cx="80" cy="168" rx="58" ry="50" fill="${shirt}"/>
    <rect x="69" y="98" width="22" height="32" rx="11" fill="${skin}"/>
    <path d="M50 70q30-4 44-24q6 16 16 24q0 42-30 42t-30-42" fill="${skin}"/>
    <path d="M68 78v2M92 78v2M71 94q9 7 18 0" fill="none" stroke="#33211a" stroke-width="4" stroke-linecap="round"/>`
  return jpeg(svg(160, 160, shapes))
}

/** The template as a sheet of paper on a coloured desk. */
export function templatePicture({ color, questions }: Template) {
  // Three questions start at heights 150, 290 and 430, and their second lines shrink from 300 to
  // 250 to 200.
  const sections = questions.map(
    (question, at) => `<g transform="translate(250 ${150 + at * 140})">
      <text font-family="sans-serif" font-size="30" font-weight="bold" fill="${color}">${question}</text>
      <path d="M6 36h440M6 68h${300 - at * 50}" stroke="#e4e0d8" stroke-width="12" stroke-linecap="round"/>
    </g>`,
  )
  // The sheet reaches down to 670 before it is turned, so it runs off the lower edge.
  const shapes = `<rect width="960" height="576" fill="${color}"/>
    <g fill="white" opacity="0.14"><circle cx="70" cy="500" r="220"/><circle cx="900" cy="60" r="170"/></g>
    <rect x="210" y="80" width="560" height="600" rx="24" fill="white" opacity="0.4" transform="rotate(4 480 288)"/>
    <g transform="rotate(-3 480 288)"><rect x="200" y="70" width="560" height="600" rx="24" fill="#fffdf8"/>${sections.join('')}</g>`
  return jpeg(svg(960, 576, shapes))
}
