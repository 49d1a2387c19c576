import { Square, SquareCheck } from "lucide-react";
import type { MarkdownListItem } from "./markdown-blocks.ts";
import { renderInlineMarkdown } from "./render-inline-markdown.tsx";

export function MarkdownList({ items }: { items: readonly MarkdownListItem[] }) {
  return (
    <ul className="flex max-w-[82ch] flex-col gap-1">
      {items.map((item, index) => (
        <li key={index} className="wrap-anywhere" style={{ paddingLeft: item.indent * 16 + 4 + markWidthPx }}>
          <Mark {...item} />
          <span className={item.checked ? "text-soft line-through" : undefined}>{renderInlineMarkdown(item.text)}</span>
        </li>
      ))}
    </ul>
  );
}

/** Each takes the same room, so that the texts of all lists stand under each other. */
const markWidthPx = 26;
const markLook = "-ml-[26px] mr-2 inline-block min-w-[18px] text-center select-text";

/** Stands in the line of its item, and says in letters what it is: a copied list still reads as one. */
function Mark({ checked, ordered, number }: MarkdownListItem) {
  if (checked !== undefined) {
    const Icon = checked ? SquareCheck : Square;
    return (
      <span className={`${markLook} ${checked ? "text-done" : "text-soft"}`}>
        <Icon aria-hidden className="inline align-[-3px]" />
        <span className="text-[0px] whitespace-pre">{checked ? "Done: " : "To do: "}</span>
      </span>
    );
  }
  if (ordered) {
    return (
      <span className={`${markLook} rounded-inner bg-hover px-1 text-label leading-[18px] font-medium text-soft tabular-nums`}>
        {number}
        <span className="text-[0px] whitespace-pre">. </span>
      </span>
    );
  }
  return (
    <span aria-hidden className={`${markLook} text-soft`}>
      <span className="inline-block size-1 rounded-full bg-soft align-middle" />
      <span className="text-[0px] whitespace-pre">- </span>
    </span>
  );
}
