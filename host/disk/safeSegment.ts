/** Returns a name from outside if it is exactly one path segment, and throws otherwise. */
export function safeSegment(segment: string): string {
  // Windows drops trailing dots and blanks, and reads a colon as a drive or a stream.
  const forbidden = process.platform === 'win32' ? /[/\\\0:]|^[. ]*$/ : /[/\\\0]|^\.{0,2}$/
  if (forbidden.test(segment)) throw new Error(`Unsafe path segment ${JSON.stringify(segment)}`)
  return segment
}
