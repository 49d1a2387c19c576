/*
 * Draws the suggestions as a listbox over the composer, while the focus stays in the text field.
 * The parent holds the selected index: the pointer reports a wish through onHover, the new index
 * comes back as a prop, and an effect scrolls that row into view. Pressing a row hands its
 * suggestion to onPick.
 */
import { useEffect, useRef, type MouseEvent } from "react";
import { classes } from "../../../kit/classes.ts";
import { menuLook } from "../../../kit/overlays/menu-look.ts";
import { suggestionListId, type ComposerSuggestion } from "./composer-token.ts";

/** HTML's own lists take the focus, which stays in the text field, even when the owner drags the scroll bar. */
const list = { role: "listbox", tabIndex: 0, onMouseDown: (event: MouseEvent) => event.preventDefault() } as const;

/** Beside a phone's keyboard there isn't much: the window without the highest text field and its buttons. */
const roomAboveField = "[@media(height<480px)]:max-h-[max(54px,60dvh-78px)]";

interface SuggestionListProps {
  suggestions: readonly ComposerSuggestion[];
  selectedIndex: number;
  onHover: (index: number) => void;
  onPick: (suggestion: ComposerSuggestion) => void;
  isCompact: boolean;
}

/** The text field's keys move the selection. */
export function SuggestionList({ suggestions, selectedIndex, onHover, onPick, isCompact }: SuggestionListProps) {
  const selected = useRef<HTMLDivElement>(null);
  // It runs for new suggestions too, since the same index may then be another row. "nearest"
  // scrolls only as far as needed, and not at all for a row in full view.
  useEffect(() => void selected.current?.scrollIntoView?.({ block: "nearest" }), [selectedIndex, suggestions]);
  const optionAt = (index: number, suggestion: ComposerSuggestion) => ({
    role: "option",
    "aria-selected": index === selectedIndex,
    // Moving counts, not entering: rows that the keys scroll under a resting pointer would
    // otherwise snatch the selection. The comparison spares the parent a call for each move within
    // the selected row.
    onPointerMove: () => index !== selectedIndex && onHover(index),
    // Picks on pressing, before a click is complete. Preventing the default keeps the focus and
    // the cursor in the text field; other buttons than the main one pick nothing.
    onMouseDown: (event: MouseEvent) => {
      event.preventDefault();
      if (event.button === 0) onPick(suggestion);
    },
  });
  // The first row speaks for all, so a list must hold one kind only, as buildComposerSuggestions
  // returns it.
  const heading = suggestions[0]?.kind === "slash" ? "Slash Commands" : "@ Context Pills";

  return (
    <div
      data-overlay
      className={classes(menuLook, "toast-base absolute inset-x-0 bottom-full z-menu mb-2 flex flex-col", isCompact ? "max-h-56" : "max-h-80", roomAboveField)}
    >
      <div className="flex shrink-0 items-center gap-3 px-2 pt-1 pb-1.5 [@media(height<300px)]:hidden">
        <p className="caps flex-1">{heading}</p>
        <p className="text-label text-soft pointer-coarse:hidden max-tablet:hidden">↑↓ Navigate • Tab/Enter Select • Esc Close</p>
      </div>
      <div {...list} id={suggestionListId} aria-label={heading} className="min-h-0 overflow-y-auto">
        {suggestions.map((suggestion, index) => (
          <div
            {...optionAt(index, suggestion)}
            key={suggestion.id}
            id={`${suggestionListId}-${index}`}
            ref={index === selectedIndex ? selected : null}
            title={suggestion.subtitle}
            className="flex min-h-row items-center gap-3 rounded-inner px-2 py-1 select-none aria-selected:bg-strong/8"
          >
            <div className="min-w-0 flex-1">
              <SuggestionTitle suggestion={suggestion} />
              {suggestion.category !== "file" && <p className="truncate text-label text-soft">{suggestion.subtitle}</p>}
            </div>
            <span className="shrink-0 text-label text-soft">{suggestion.badge}</span>
          </div>
        ))}
      </div>
    </div>
  );
}

/** Of a long path the folders are cut, and not the file's name. */
function SuggestionTitle({ suggestion: { category, title } }: { suggestion: ComposerSuggestion }) {
  if (category !== "file") return <p className="truncate">{title}</p>;
  const nameStart = Math.max(1, title.lastIndexOf("/") + 1);
  return (
    <p className="flex min-w-0">
      <span className="truncate text-soft">{title.slice(0, nameStart)}</span>
      <span className="max-w-full shrink-0 truncate">{title.slice(nameStart)}</span>
    </p>
  );
}
