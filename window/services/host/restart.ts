/** Starts the window anew on its first page. The host refuses every other way to load a page. */
export function restart(): void {
  history.replaceState(null, '', '/')
  location.reload()
}
