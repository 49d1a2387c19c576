import { areApart } from "./texts.ts";

export interface PageLine {
  /** A number stands for the frame that lies there. */
  text: string | number;
  block: Element;
  /** Only the names of buttons, fields and menus. */
  isName?: boolean;
}

interface Row {
  /** To which text goes. */
  column: number;
  /** The last one with text. */
  filled: number;
  /** Without them, each part of the row is a cell. */
  hasColumns: boolean;
  /** Where the next cell of a table stands. */
  next?: number;
  last?: number;
}

const longestHanging = 60;

/** The text of a page, line by line and the cells of a row in one. */
export class PageLines {
  readonly all: PageLine[] = [];
  row: Row | null = null;
  #line = "";
  #lastText: Text | null = null;
  #hasOtherWords = false;
  /** Cells of a table that reach down into the next rows, by their columns. */
  #hanging: { section: Node | null; cells: { text: string; rows: number }[] } = { section: null, cells: [] };

  add(text: string | number, block: Element): void {
    this.all.push({ text, block });
  }

  #finish(block: Element): void {
    if (/[^|\s]/.test(this.#line)) this.all.push({ text: this.#line.replace(/[|\s]+$/, ""), block, isName: !this.#hasOtherWords });
    this.#line = "";
    this.#hasOtherWords = false;
  }

  end(block: Element): void {
    const { row } = this;
    if (!row) return this.#finish(block);
    if (!row.hasColumns) row.column = row.filled + (this.#line ? 1 : 0);
    this.leaveRoom();
  }

  /** Between words that stand in one line, but not in one text. */
  leaveRoom(): void {
    this.#line = this.#line && `${this.#line.trimEnd()} `;
  }

  addText(text: string, node: Text, block: Element, { style, isName }: { style: CSSStyleDeclaration; isName: boolean }): void {
    const keepsLines = () => (style as CSSStyleDeclaration & { whiteSpaceCollapse: string }).whiteSpaceCollapse !== "collapse";
    if (!isName && /\S/.test(text)) this.#hasOtherWords = true;
    if (this.row || !text.includes("\n") || !keepsLines()) return this.#addWords(text, node);
    const [first = "", ...more] = text.split("\n");
    this.#line += first;
    for (const next of more) {
      this.end(block);
      this.#line = next;
    }
  }

  #addWords(text: string, node: Text | null): void {
    const { row } = this;
    const words = text.replace(/\s+/g, " ");
    if (row && row.column > row.filled && words !== " ") {
      this.#line = `${this.#line.trimEnd()}${" |".repeat(row.column - row.filled)} `.trimStart();
      row.filled = row.column;
      // The headings of a table may be buttons as well.
      this.#hasOtherWords ||= row.hasColumns;
    }
    const line = this.#line;
    const isApart = node && this.#lastText && /[\p{L}\p{N}]{2}/u.test(line.slice(-1) + words.charAt(0)) && areApart(this.#lastText, node);
    this.#line += !line || line.endsWith(" ") ? words.trimStart() : isApart ? ` ${words}` : words;
    this.#lastText = node;
  }

  beginRow(block: Element, hasColumns: boolean): void {
    this.#finish(block);
    this.row = { column: 0, filled: 0, hasColumns };
  }

  /** What follows in the row belongs to this column; one that isn't after the last begins another row. */
  goToColumn(column: number, block: Element): void {
    if (!this.row) return;
    if (column <= (this.row.last ?? -1)) this.beginRow(block, true);
    Object.assign(this.row, { column, last: column });
  }

  endRow(block: Element): void {
    if (this.row?.next !== undefined) this.#takeHanging(this.row);
    this.row = null;
    this.#finish(block);
  }

  beginTableRow(row: Element, block: Element): void {
    this.beginRow(block, true);
    Object.assign(this.row ?? {}, { next: 0 });
    if (this.#hanging.section !== row.parentNode) this.#hanging = { section: row.parentNode, cells: [] };
  }

  /** Brings in what reaches down from the rows above, up to the next free column. */
  #takeHanging(into: Row): void {
    into.next ??= 0;
    for (let above = this.#hanging.cells[into.next]; above && above.rows > 0; above = this.#hanging.cells[into.next]) {
      above.rows -= 1;
      into.column = into.next;
      if (above.text) this.#addWords(above.text, null);
      into.next += 1;
    }
  }

  /** Gives back what ends it; null outside of table rows. */
  beginCell(cell: Element): (() => void) | null {
    const into = this.row;
    if (into?.next === undefined) return null;
    this.#takeHanging(into);
    const column = (into.column = into.next);
    into.next = column + ((cell as HTMLTableCellElement).colSpan || 1);
    const start = this.#line.length;
    return () => this.#endCell(into, cell, column, start);
  }

  #endCell(into: Row, cell: Element, column: number, start: number): void {
    const { rowSpan = 1 } = cell as Partial<HTMLTableCellElement>;
    const text = rowSpan > 1 ? this.#line.slice(start).replace(/^[|\s]+/, "").trim() : "";
    for (let reached = column; rowSpan > 1 && reached < (into.next ?? 0); reached += 1) {
      this.#hanging.cells[reached] = { text: reached === column && text.length < longestHanging ? text : "", rows: rowSpan - 1 };
    }
  }
}
