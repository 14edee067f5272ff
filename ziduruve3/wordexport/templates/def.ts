/** Grey hills, 40 by 40 pixels: stands in for a picture that cannot be had. */
const defaultExportImage =
  'data:image/png;base64,' +
  'iVBORw0KGgoAAAANSUhEUgAAACgAAAAoCAYAAACM/rhtAAAACXBIWXMAAAsTAAALEwEAmpwYAAAAhUlEQVRYw+3WPQ6A' +
  'IAyGYc7v7OLhnEy8Bq4OYn+ggvp+SfeHpjRNiZBBsm57HqkAAvwlcJqXywIIEOBbgOxBgK2Bd0PeHaj5id2AlnUBUIuT' +
  'kNZHuIASroTwdDoUeEZ4R8EMtOA8Xa4CtsZpkGpgFE5CfgMYjau6B5/ClZCcWwCHAxLSKQd2v4kwkK5JfAAAAABJRU5E' +
  'rkJggg=='

export default defaultExportImage
