/** The envelope of everything a ZidurUve page tells its host. */
export interface BridgeMessage<Name extends string = string, Data = unknown> {
  name: Name
  data: Data
}

/** The messages of a table of name and data, as a union that `name` discriminates. */
export type MessageOf<Table> = {
  [Name in keyof Table & string]: BridgeMessage<Name, Table[Name]>
}[keyof Table & string]
