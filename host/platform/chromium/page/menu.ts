/*
 * Draws a context menu into an overlay and answers with the id of the chosen item, or null if it
 * closes without a choice. `show` opens the overlay and the first panel, and `handle` is then fed
 * the page's events and turns them into highlighting, submenus or an end. The open panels form a
 * stack with the outermost first, and keys go to the last one. Whatever ends the menu goes through
 * `close`, which settles the promise and empties the stack.
 */
import type { Point } from '../../window'
import type { DrawnMenuItem } from '../protocol'
import { element, openOverlay } from './overlay'

interface Row {
  item: DrawnMenuItem
  node: HTMLElement
}

/** One open level of the menu. */
interface Panel {
  node: HTMLElement
  /** The rows that can be chosen. */
  rows: Row[]
  active?: Row
}

function drawRow(item: DrawnMenuItem): HTMLElement {
  if (item.separator) return element('hr')
  const isCheckbox = item.checked !== undefined
  return element(
    'div',
    {
      role: isCheckbox ? 'menuitemcheckbox' : 'menuitem',
      ariaChecked: isCheckbox ? String(item.checked) : null,
      ariaDisabled: String(!item.enabled),
      ariaHasPopup: item.submenu ? 'menu' : null,
    },
    item.label,
  )
}

/** Puts the panel at `at`, or with its right edge at `flippedX` where it would not fit. */
function place(node: HTMLElement, at: Point, flippedX: number): void {
  // The node must already be in the overlay, since a detached one measures zero.
  const { width, height } = node.getBoundingClientRect()
  // In a window 1000 wide, a panel of 200 at x 900 would end at 1100. With `flippedX` 900, it is
  // put at 700 instead.
  node.style.left = `${Math.max(0, at.x + width <= innerWidth ? at.x : flippedX - width)}px`
  // Moved up just as far as needed: 250 high at y 500 in a window of 600 starts at 350.
  node.style.top = `${Math.max(0, Math.min(at.y, innerHeight - height))}px`
}

/**
 * A context menu that, like a native one, leaves the focus and the selection where they are. A screen reader
 * follows the focus, so the menu tells it which row is active.
 */
export function createMenu(pointer: () => Point | null) {
  let open: { overlay: ShadowRoot; resolve(id: number | null): void } | null = null
  const spoken = element('div', { role: 'status' })
  const panels: Panel[] = []

  function close(chosen: number | null = null): void {
    // Does nothing more when no menu is open, so callers need not check first.
    open?.overlay.host.remove()
    open?.resolve(chosen)
    open = null
    panels.length = 0
  }

  function addPanel(items: DrawnMenuItem[], at: Point, flippedX: number): Panel {
    const drawn = items.map((item) => ({ item, node: drawRow(item) }))
    const panel: Panel = {
      node: element('div', { role: 'menu' }, ...drawn.map((row) => row.node)),
      rows: drawn.filter(({ item }) => item.enabled && !item.separator),
    }
    for (const row of panel.rows) {
      row.node.onmouseenter = () => {
        // Highlighting comes first because it removes the deeper panels, and would take the new
        // submenu with them.
        highlight(panel, row)
        expand(row)
      }
    }
    open?.overlay.append(panel.node)
    place(panel.node, at, flippedX)
    panels.push(panel)
    return panel
  }

  function highlight(panel: Panel, row: Row | undefined): void {
    // With three panels open, a highlight in the first removes the second and third.
    for (const deeper of panels.splice(panels.indexOf(panel) + 1)) deeper.node.remove()
    panel.active?.node.classList.remove('active')
    panel.active = row
    row?.node.classList.add('active')
    spoken.textContent = row?.item.label ?? ''
  }

  function expand({ item, node }: Row): Panel | undefined {
    const { left, right, top } = node.getBoundingClientRect()
    // The 5 pixels are the panel's border of 1 and padding of 4, so the first row lines up with
    // its parent. If there is no room on the right, the submenu ends at the row's left edge.
    return item.submenu && addPanel(item.submenu, { x: right, y: top - 5 }, left)
  }

  function pressKey(key: string, panel: Panel): void {
    const { rows, active } = panel
    // Without an active row, -1 makes ArrowDown start at the first row and ArrowUp at the last.
    // Both wrap: with three rows, down from 2 gives 3 % 3 = 0, and up from 0 gives `at(-1)`.
    // Without any rows the result is undefined, which `highlight` accepts.
    const index = active ? rows.indexOf(active) : -1
    if (key === 'Escape') close()
    else if (key === 'ArrowDown') highlight(panel, rows[(index + 1) % rows.length])
    else if (key === 'ArrowUp') highlight(panel, rows.at(Math.max(index, 0) - 1))
    else if (key === 'ArrowLeft' && panels.length > 1) panels.pop()?.node.remove()
    else if (active && (key === 'Enter' || key === 'ArrowRight')) {
      const child = expand(active)
      // An item without a submenu has no child: Enter then chooses it, and ArrowRight leaves
      // things as they are.
      if (child) highlight(child, child.rows[0])
      else if (key === 'Enter') close(active.item.id)
    }
  }

  /** True when the event was the menu's. */
  function handle(event: Event): boolean {
    const innermost = panels.at(-1)
    if (!open || !innermost) return false
    if (event.type === 'keydown') {
      pressKey((event as KeyboardEvent).key, innermost)
      // Taken even if the key means nothing to the menu.
      return true
    }
    const path = event.composedPath()
    if (!path.includes(open.overlay)) {
      // A press outside closes the menu but is not claimed as the menu's own.
      if (event.type === 'pointerdown' || event.type === 'wheel') close()
      return false
    }
    const row = panels.flatMap((panel) => panel.rows).find(({ node }) => path.includes(node))
    if (event.type === 'click' && row && !row.item.submenu) close(row.item.id)
    return true
  }

  function show(items: DrawnMenuItem[]): Promise<number | null> {
    // A menu that is still open answers null before the new one replaces it.
    close()
    return new Promise((resolve) => {
      // Set before `addPanel`, which appends to `open.overlay` and measures there.
      open = { overlay: openOverlay(), resolve }
      spoken.textContent = ''
      open.overlay.append(spoken)
      const at = pointer() ?? { x: 0, y: 0 }
      addPanel(items, at, at.x)
    })
  }

  // The wrapper keeps the event from being passed on as the chosen id.
  addEventListener('resize', () => close())
  return { show, handle, close: () => close() }
}
