export interface FileRequests {
  'renderer->main:removePickedFile': { argument: { filePath: string }; result: boolean }
}
