/** In milliseconds. On a busy computer, large drawings take seconds. */
const LONGEST_DRAWING = 6000
const IDLE = 10_000

let idle: ReturnType<typeof setTimeout>
let frame: HTMLIFrameElement | undefined

function closeFrame(): void {
  frame?.remove()
  frame = undefined
}

function openFrame(): Promise<HTMLIFrameElement> {
  const opened = Object.assign(document.createElement('iframe'), {
    src: '/drawing.html',
    hidden: true,
  })
  opened.sandbox.add('allow-scripts')
  document.body.append(opened)
  frame = opened
  return new Promise((resolve) => (opened.onload = () => resolve(opened)))
}

function ask({ contentWindow }: HTMLIFrameElement, address: string): Promise<string | undefined> {
  const { port1, port2 } = new MessageChannel()
  const answer = new Promise<string | undefined>((resolve) => {
    port1.onmessage = ({ data }) => resolve(data)
  })
  // A sandboxed page has no origin to address.
  contentWindow?.postMessage(address, '*', [port2])
  return answer
}

async function draw(address: string): Promise<string | undefined> {
  clearTimeout(idle)
  const opened = frame ?? (await openFrame())
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<undefined>((resolve) => {
    timer = setTimeout(() => {
      // Its process may go on for minutes, and ends with it.
      closeFrame()
      resolve(undefined)
    }, LONGEST_DRAWING)
  })
  const still = await Promise.race([ask(opened, address), limit])
  clearTimeout(timer)
  idle = setTimeout(closeFrame, IDLE)
  return still
}

const waiting: (() => Promise<void>)[] = []
let isBusy = false

async function drawNext(): Promise<void> {
  if (isBusy) return
  isBusy = true
  // What was asked for last is being looked at.
  for (let next = waiting.pop(); next; next = waiting.pop()) await next()
  isBusy = false
}

/** For the top page, by which all others have theirs drawn: their frames would share one process. */
export function drawStill(address: string): Promise<string | undefined> {
  return new Promise((resolve) => {
    waiting.push(async () => resolve(await draw(address)))
    void drawNext()
  })
}

export const SHARED_STILL = Symbol.for('rideva.drawStill')

function sharedStill(): typeof drawStill | undefined {
  try {
    return Reflect.get(window.top ?? window, SHARED_STILL)
  } catch {
    // The top page is of another origin.
    return undefined
  }
}

/**
 * The address of a still picture, no larger than a page needs it, of the drawing or photo at this `data:` address;
 * undefined for one that takes too long. A few characters can repeat, blur or move without end, and would hold up the
 * page that shows them. Nothing in them tells for sure, so they are drawn elsewhere.
 */
export const stillPicture = (address: string) => (sharedStill() ?? drawStill)(address)
