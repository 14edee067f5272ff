/** A program cannot be started from within an application archive, beside which it is unpacked. */
export function unpacked(path: string): string {
  return path.replace(/app\.asar(?=[/\\])/, 'app.asar.unpacked')
}
