/** In milliseconds. Where it is shown, a drawing may take several times as long as in one piece. */
export const LONGEST_DRAWING = 250
const LONGEST_TRY = 3000
const IDLE = 10_000

let idle: ReturnType<typeof setTimeout>
let frame: HTMLIFrameElement | undefined
let lastTry: Promise<unknown> = Promise.resolve()

function closeFrame(): void {
  frame?.remove()
  frame = undefined
}

async function openFrame(): Promise<HTMLIFrameElement> {
  const opened = Object.assign(document.createElement('iframe'), {
    src: '/drawing.html',
    hidden: true,
  })
  opened.sandbox.add('allow-scripts')
  const loaded = new Promise((resolve) => (opened.onload = resolve))
  document.body.append(opened)
  await loaded
  return opened
}

async function tryDrawing(address: string): Promise<number> {
  clearTimeout(idle)
  const { contentWindow } = (frame ??= await openFrame())
  const { port1, port2 } = new MessageChannel()
  const answer = new Promise<number>((resolve) => {
    port1.onmessage = ({ data }) => resolve(data)
    setTimeout(resolve, LONGEST_TRY, Infinity)
  })
  // A sandboxed page has no origin to address.
  contentWindow?.postMessage({ address, limit: LONGEST_DRAWING }, '*', [port2])
  const time = await answer
  port1.close()
  // Its process may go on for minutes, and ends with it.
  if (time === Infinity) closeFrame()
  else idle = setTimeout(closeFrame, IDLE)
  return time
}

/**
 * How long the drawing at this `data:` address takes, or `Infinity`. Its text does not tell: a few characters can
 * repeat, blur or dash without end, and so hold up the page that shows them. So it is tried elsewhere first.
 */
export function timeToDraw(address: string): Promise<number> {
  const time = lastTry.then(() => tryDrawing(address))
  lastTry = time.catch(() => {})
  return time
}
