/** Names the edges of a table's wrapper beyond which more of the table lies. */
export function prepareTableMask(wrapper: Element): void {
  const moreLeft = wrapper.scrollLeft > 0
  const moreRight = Math.ceil(wrapper.scrollLeft) + wrapper.clientWidth < wrapper.scrollWidth
  wrapper.classList.toggle('leftMask', moreLeft && !moreRight)
  wrapper.classList.toggle('rightMask', moreRight && !moreLeft)
  wrapper.classList.toggle('bothMask', moreLeft && moreRight)
}
