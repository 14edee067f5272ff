/** Names the edges of each table's wrapper beyond which more of the table lies. */
export function prepareTableMasks(wrappers: Iterable<Element>): void {
  // Measured one by one between the changes, thousands of tables would be laid out as many times.
  const measured = Array.from(wrappers, (wrapper) => ({
    wrapper,
    moreLeft: wrapper.scrollLeft > 0,
    moreRight: Math.ceil(wrapper.scrollLeft) + wrapper.clientWidth < wrapper.scrollWidth,
  }))
  for (const { wrapper, moreLeft, moreRight } of measured) {
    wrapper.classList.toggle('leftMask', moreLeft && !moreRight)
    wrapper.classList.toggle('rightMask', moreRight && !moreLeft)
    wrapper.classList.toggle('bothMask', moreLeft && moreRight)
  }
}
