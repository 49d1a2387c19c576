import { Square, SquareCheck } from "lucide-react";
import type { MarkdownListItem } from "./markdown-blocks.ts";
import { renderInlineMarkdown } from "./render-inline-markdown.tsx";

export function MarkdownList({ items }: { items: readonly MarkdownListItem[] }) {
  return (
    <ul className="flex max-w-[82ch] flex-col gap-1">
      {items.map((item, index) => (
        <li key={index} className="flex gap-2" style={{ paddingLeft: item.indent * 22 + 4 }}>
          <Mark {...item} />
          <div className={`min-w-0 flex-1 wrap-anywhere ${item.checked ? "text-soft line-through" : ""}`}>
            {renderInlineMarkdown(item.text)}
          </div>
        </li>
      ))}
    </ul>
  );
}

/** Each takes the same room, so that the texts of all lists stand under each other. */
function Mark({ checked, ordered, number }: MarkdownListItem) {
  if (checked !== undefined) {
    const Icon = checked ? SquareCheck : Square;
    return (
      <span className={`mx-px mt-[3px] h-4 ${checked ? "text-done" : "text-soft"}`}>
        <Icon aria-hidden />
        <span className="sr-only">{checked ? "Done:" : "To do:"}</span>
      </span>
    );
  }
  if (ordered) {
    return (
      <span className="mt-0.5 h-[18px] min-w-[18px] shrink-0 rounded-inner bg-hover px-1 text-center text-label leading-[18px] font-medium text-soft tabular-nums">
        {number}
      </span>
    );
  }
  return <span aria-hidden className="mx-[7px] mt-[9px] size-1 shrink-0 rounded-full bg-soft" />;
}
