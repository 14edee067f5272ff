/**
 * Gives menus and dialogs a layer of their own over the page. `openOverlay` attaches a host
 * element whose shadow root carries these styles, and `element` builds the nodes to put into it.
 * The rules go by role and ARIA state, so what a caller sets for a screen reader also decides the
 * look. Each call makes a new host, which the caller removes through `root.host`.
 */
const STYLE = `
  :host { all: initial; color-scheme: light dark; font: 13px system-ui, sans-serif; }
  [role='menu'], dialog {
    color: light-dark(#1f1f1f, #e8e8e8); background: light-dark(#fff, #2b2b2e);
    border: 1px solid light-dark(#0002, #fff2); border-radius: 8px; box-shadow: 0 6px 24px #0004;
  }
  [role='menu'] {
    position: fixed; z-index: 2147483647; box-sizing: border-box; min-width: 180px; padding: 4px;
    max-height: 100vh; overflow-y: auto; user-select: none; cursor: default;
  }
  [role^='menuitem'] { position: relative; padding: 6px 28px; border-radius: 5px; white-space: nowrap; }
  [role^='menuitem'].active { background: light-dark(#0001, #fff2); }
  @media (forced-colors: active) { [role^='menuitem'].active { outline: 2px solid Highlight; } }
  [role='status'] { position: fixed; clip-path: inset(50%); }
  [aria-disabled='true'] { opacity: 0.4; }
  [aria-checked='true']::before { content: '✓' / ''; position: absolute; left: 9px; }
  [aria-haspopup]::after { content: '›' / ''; position: absolute; right: 10px; }
  hr { margin: 4px 0; border: 0; border-top: 1px solid light-dark(#0002, #fff2); }
  dialog { width: 520px; padding: 20px; text-align: end; }
  label { display: grid; gap: 12px; margin-bottom: 16px; font-size: 15px; text-align: start; }
  input, button { padding: 7px 12px; font: inherit; }
  button { margin-inline-start: 8px; }
`

/** A shadow root above the page, which the page's styles cannot reach. */
export function openOverlay(): ShadowRoot {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(STYLE)
  // Open, so that `composedPath` shows listeners outside which row was hit. A closed root would
  // leave its inner nodes out.
  const root = document.createElement('rideva-overlay').attachShadow({ mode: 'open' })
  root.adoptedStyleSheets = [sheet]
  document.documentElement.append(root.host)
  return root
}

export function element<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  properties: Partial<HTMLElementTagNameMap[K]> = {},
  ...children: (Node | string)[]
): HTMLElementTagNameMap[K] {
  // These are properties, not attributes: `ariaHasPopup: null` leaves no attribute, so the arrow's
  // rule does not match. String children become text nodes, and markup in a label stays plain
  // text.
  const created = Object.assign(document.createElement(tag), properties)
  created.append(...children)
  return created
}
