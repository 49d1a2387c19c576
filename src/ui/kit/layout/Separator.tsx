/** A line between groups: across a column, or upright in a row of buttons. */
export function Separator({ isUpright = false }: { isUpright?: boolean }) {
  return <div aria-hidden className={isUpright ? "mx-1 h-4 w-px shrink-0 bg-line" : "h-px shrink-0 bg-line"} />;
}
