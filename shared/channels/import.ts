export interface ImportRequests {
  'renderer->main:pickFile': { argument: { linkedAccountId: string }; result: { status: boolean } }
}

export interface ImportMessages {
  'main->renderer:importEntry': unknown
}
