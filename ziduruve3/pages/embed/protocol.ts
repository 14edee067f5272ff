/** What the preview page asks an embed frame to draw. */
export interface EmbedRequest {
  type: 'mermaid' | 'markmap'
  val: string
  isDark: boolean
}

export type EmbedReport = { frameId: string } & (
  | { ready: true }
  | { resize: true; width: number; height: number }
  /** A link to another entry was clicked. */
  | { open: string }
)

export function isEmbedType(type: unknown): type is EmbedRequest['type'] {
  return type === 'mermaid' || type === 'markmap'
}
