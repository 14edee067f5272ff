/** Starts the window anew on its first page. The host refuses every other way to load a page. */
export function restart(): void {
  // Last of all, since a search keeps its words for the next loading as the page goes.
  addEventListener('pagehide', () => sessionStorage.clear())
  history.replaceState(null, '', '/')
  location.reload()
}
