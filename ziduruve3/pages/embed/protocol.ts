/** What the preview page asks an embed frame to draw. */
export interface EmbedRequest {
  type: 'mermaid' | 'markmap'
  val: string
  isDark: boolean
}

export type EmbedReport = { frameId: string } & (
  { ready: true } | { resize: true; width: number; height: number }
)

export function isEmbedType(type: unknown): type is EmbedRequest['type'] {
  return type === 'mermaid' || type === 'markmap'
}
