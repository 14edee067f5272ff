/*
 * Describes the entries of a table menu: their labels, icons, and the editor commands behind them.
 * Each entry adds its steps to a command chain that it is given and returns the chain, so whoever
 * calls it decides what comes before and when the whole is run.
 */
import { mdiFormatAlignCenter, mdiFormatAlignLeft, mdiFormatAlignRight } from '@mdi/js'
import { mdiTableColumnPlusAfter, mdiTableColumnPlusBefore, mdiTableColumnRemove } from '@mdi/js'
import { mdiTableRemove, mdiTableRowPlusAfter, mdiTableRowPlusBefore } from '@mdi/js'
import { mdiTableRowRemove } from '@mdi/js'
import type { ChainedCommands } from '@tiptap/core'
import { removeTable } from '../../../setup/shared/removeElement'
import type { ColumnAlignment } from '../../../setup/shared/tableAlignment'

export interface TableAction {
  label: string
  icon: string
  tone?: 'error' | 'warning'
  /** Offered only with the caret in that kind of cell. */
  only?: 'header' | 'body'
  /**
   * Must return the chain without running it, or steps added by the caller afterwards would come
   * too late.
   */
  run(chain: ChainedCommands): ChainedCommands
}

function align(label: string, icon: string, alignment: ColumnAlignment): TableAction {
  return {
    label,
    icon,
    only: 'header',
    // Left is written as an empty alignment, the other two by name.
    run: (chain) => chain.changeTableColumnAlignment(alignment),
  }
}

/** For a table with a header row and aligned columns, in the order of the menu. */
export const tableActions = {
  deleteTable: {
    label: 'Delete table',
    icon: mdiTableRemove,
    tone: 'error',
    run: (chain) => chain.command(removeTable),
  },
  deleteColumn: {
    label: 'Delete column',
    icon: mdiTableColumnRemove,
    tone: 'warning',
    run: (chain) => chain.deleteColumn(),
  },
  deleteRow: {
    label: 'Delete row',
    icon: mdiTableRowRemove,
    tone: 'warning',
    only: 'body',
    run: (chain) => chain.deleteRow(),
  },
  alignLeft: align('Align left', mdiFormatAlignLeft, ''),
  alignCenter: align('Align centre', mdiFormatAlignCenter, 'center'),
  alignRight: align('Align right', mdiFormatAlignRight, 'right'),
  addColumnBefore: {
    label: 'Insert column before',
    icon: mdiTableColumnPlusBefore,
    run: (chain) => chain.addColumnBefore(),
  },
  addColumnAfter: {
    label: 'Insert column after',
    icon: mdiTableColumnPlusAfter,
    run: (chain) => chain.addColumnAfter(),
  },
  addRowBefore: {
    label: 'Insert row above',
    icon: mdiTableRowPlusBefore,
    only: 'body',
    // The caret stays in its old row, so the new one lies one above it, hence -1. Offered only in
    // the body, this can't put a row above the header.
    run: (chain) => chain.addRowBefore().normalizeRowCellsAlignment(-1),
  },
  addRowAfter: {
    label: 'Insert row below',
    icon: mdiTableRowPlusAfter,
    // Here the new row is one below the caret's. Without a limit to the body, it also adds the
    // first row under a header.
    run: (chain) => chain.addRowAfter().normalizeRowCellsAlignment(1),
  },
} satisfies Record<string, TableAction>
