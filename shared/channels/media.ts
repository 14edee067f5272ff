export interface MediaRequests {
  'renderer->main:deletePersistResources': { argument: string; result: boolean }
}
