import { tidy } from "../texts.ts";

const fewestRows = 3;
const mostDeep = 4;

/** Of a list that lets go of its rows once they are out of sight: how many it may have in all. 0 for one that stands there whole. */
export function countUnlisted(list: Element, { overflowY }: CSSStyleDeclaration): number {
  const { scrollHeight, clientHeight } = list;
  if (!/^(?:auto|scroll)$/.test(overflowY) || scrollHeight < 2 * clientHeight) return 0;
  const rows = rowsIn(list, mostDeep);
  const drawn = rows.reduce((sum, row) => sum + row.getBoundingClientRect().height, 0);
  return rows.length < fewestRows || drawn > scrollHeight / 2 ? 0 : Math.round((scrollHeight * rows.length) / drawn);
}

function rowsIn(holder: Element, deep: number): Element[] {
  const rows = [...holder.children].filter((child) => tidy(child.textContent));
  const [only] = rows;
  return only && rows.length < fewestRows && deep > 0 ? rowsIn(rows.toSorted((one, other) => other.childElementCount - one.childElementCount)[0] ?? only, deep - 1) : rows;
}
