import { Square, SquareCheck, SquareDot } from "lucide-react";
import { memo, useContext, useId, useState } from "react";
import { plainLine } from "#common/text/plain-line.ts";
import { classes } from "../../kit/classes.ts";
import type { MarkdownListItem } from "./markdown-blocks.ts";
import { MarkdownHooksContext } from "./markdown-hooks.ts";
import { renderInlineMarkdown } from "./render-inline-markdown.tsx";

interface MarkdownListProps {
  items: readonly MarkdownListItem[];
  /** The line of the text in which the first item stands; each has one. */
  firstLine: number;
}

export function MarkdownList({ items, firstLine }: MarkdownListProps) {
  return (
    <ul dir="auto" className="flex max-w-[82ch] flex-col gap-1">
      {items.map((item, index) => (
        <ListItem key={index} {...item} line={firstLine + index} />
      ))}
    </ul>
  );
}

/** While a list streams in, only its new items are drawn. */
const ListItem = memo(function ListItem({ line, ...item }: MarkdownListItem & { line: number }) {
  const box = useId();
  const isTickable = useContext(MarkdownHooksContext).onToggleTask !== undefined && item.checked !== undefined;
  const Text = isTickable ? "label" : "span";
  return (
    <li className="wrap-anywhere" style={{ paddingInlineStart: item.indent * 16 + 4 + markWidthPx }}>
      <span className="-ms-[26px] inline-block min-w-[26px] pe-1 select-text">
        {item.checked === undefined ? <Mark {...item} /> : <TaskMark id={box} checked={item.checked} text={item.text} line={line} />}
      </span>
      <Text {...(isTickable && { htmlFor: box })} className={classes(item.checked === true && "text-soft line-through", isTickable && "cursor-pointer")}>{renderInlineMarkdown(item.text)}</Text>
    </li>
  );
});

/** Each takes the same room, so that the texts of all lists stand under each other. */
const markWidthPx = 26;
const markLook = "inline-block min-w-[18px] text-center";
/** Is copied, but not seen, and leaves the line as high as it is. */
const lettersLook = "text-[0px] leading-0 whitespace-pre";

const taskLooks = {
  true: { icon: SquareCheck, tone: "text-done", letters: "Done: " },
  false: { icon: Square, tone: "text-soft", letters: "To do: " },
  mixed: { icon: SquareDot, tone: "text-running", letters: "Begun: " },
};

interface TaskMarkProps extends Pick<MarkdownListItem, "text"> {
  id: string;
  checked: boolean | "mixed";
  line: number;
}

function TaskMark({ id, checked, text, line }: TaskMarkProps) {
  const { onToggleTask } = useContext(MarkdownHooksContext);
  // The owner sees his tick at once, and sees it go if it could not be kept.
  const [ticked, setTicked] = useState<boolean | null>(null);
  const shown = ticked ?? checked;
  const { icon: Icon, tone, letters } = taskLooks[`${shown}`];

  async function toggle() {
    if (ticked !== null || !onToggleTask) return;
    setTicked(shown !== true);
    await onToggleTask(line);
    setTicked(null);
  }

  return (
    <span className={classes("relative", markLook, tone, onToggleTask && "hover:text-strong")}>
      <Icon aria-hidden className="inline align-[-3px]" />
      {/* With a direction of its own: that of the list follows the owner's language. */}
      <span dir="ltr" className={lettersLook}>
        {letters}
      </span>
      {onToggleTask && (
        <input
          id={id}
          type="checkbox"
          aria-label={plainLine(text)}
          checked={shown === true}
          ref={(box) => {
            if (box) box.indeterminate = shown === "mixed";
          }}
          onChange={() => void toggle()}
          className="absolute inset-0 cursor-pointer appearance-none rounded-inner pointer-coarse:-inset-x-3 pointer-coarse:-inset-y-1"
        />
      )}
    </span>
  );
}

/** Stands in the line of its item, and says in letters what it is: a copied list still reads as one. */
function Mark({ ordered, number }: MarkdownListItem) {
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
