import { Square, SquareCheck } from "lucide-react";
import { memo } from "react";
import type { MarkdownListItem } from "./markdown-blocks.ts";
import { renderInlineMarkdown } from "./render-inline-markdown.tsx";

export function MarkdownList({ items }: { items: readonly MarkdownListItem[] }) {
  return (
    <ul dir="auto" className="flex max-w-[82ch] flex-col gap-1">
      {items.map((item, index) => (
        <ListItem key={index} {...item} />
      ))}
    </ul>
  );
}

/** While a list streams in, only its new items are drawn. */
const ListItem = memo(function ListItem(item: MarkdownListItem) {
  return (
    <li className="wrap-anywhere" style={{ paddingInlineStart: item.indent * 16 + 4 + markWidthPx }}>
      <span className="-ms-[26px] inline-block min-w-[26px] pe-1 select-text">
        <Mark {...item} />
      </span>
      <span className={item.checked ? "text-soft line-through" : undefined}>{renderInlineMarkdown(item.text)}</span>
    </li>
  );
});

/** Each takes the same room, so that the texts of all lists stand under each other. */
const markWidthPx = 26;
const markLook = "inline-block min-w-[18px] text-center";
/** Is copied, but not seen, and leaves the line as high as it is. */
const lettersLook = "text-[0px] leading-0 whitespace-pre";

/** Stands in the line of its item, and says in letters what it is: a copied list still reads as one. */
function Mark({ checked, ordered, number }: MarkdownListItem) {
  if (checked !== undefined) {
    const Icon = checked ? SquareCheck : Square;
    return (
      <span className={`${markLook} ${checked ? "text-done" : "text-soft"}`}>
        <Icon aria-hidden className="inline align-[-3px]" />
        {/* With a direction of its own: that of the list follows the owner's language. */}
        <span dir="ltr" className={lettersLook}>
          {checked ? "Done: " : "To do: "}
        </span>
      </span>
    );
  }
  if (ordered) {
    return (
      <span className={`${markLook} rounded-inner bg-hover px-0.5 align-[1px] text-label leading-[18px] font-medium text-soft tabular-nums`}>
        {number}
        <span className={lettersLook}>. </span>
      </span>
    );
  }
  return (
    <span aria-hidden className={`${markLook} text-soft`}>
      <span className="inline-block size-1 rounded-full bg-soft align-middle" />
      <span className={lettersLook}>- </span>
    </span>
  );
}
