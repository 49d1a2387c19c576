/*
 * Stacks up to three parts for a composer: the suggestion list, a notice and the context pills,
 * each left out when it has nothing to show. It holds no state: the props come from the parent,
 * and hovering, picking, dismissing and removing are only reported back to it.
 */
import { X } from "lucide-react";
import type { ContextPill } from "#conversation/session/context-pill.ts";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { ContextPillChip } from "../context/ContextPillChip.tsx";
import type { ComposerSuggestion } from "./composer-token.ts";
import { SuggestionList } from "./SuggestionList.tsx";

interface ComposerSuggestionPopupProps {
  suggestions: readonly ComposerSuggestion[];
  /**
   * Owned by the parent, so that the text field's keys and the pointer move one and the same
   * selection; onHover asks for a change.
   */
  selectedIndex: number;
  onHover: (index: number) => void;
  onPick: (suggestion: ComposerSuggestion) => void;
  pills: readonly ContextPill[];
  onRemovePill: (id: string) => void;
  /** What the last command did; "" for nothing. */
  notice: string;
  onDismissNotice: () => void;
  /** Where there is little room. */
  isCompact?: boolean;
}

/** Above the text of a composer: suggestions, the word of the last command, and the context that goes with the message. */
export function ComposerSuggestionPopup({
  suggestions, selectedIndex, onHover, onPick, pills, onRemovePill, notice, onDismissNotice, isCompact = false,
}: ComposerSuggestionPopupProps) {
  // The list is positioned absolutely and hangs over what is above, while notice and pills take
  // room in the normal flow. Without a wrapper, the list is placed against the nearest positioned
  // ancestor, which the parent has to provide.
  return (
    <>
      {suggestions.length > 0 && (
        <SuggestionList
          suggestions={suggestions}
          selectedIndex={selectedIndex}
          onHover={onHover}
          onPick={onPick}
          isCompact={isCompact}
        />
      )}
      {notice && (
        <div className="flex animate-fade items-center gap-2 border-b border-line py-0.5 pr-1.5 pl-4 text-soft">
          <output className="min-w-0 flex-1 py-1 wrap-anywhere">{notice}</output>
          <IconButton icon={X} label="Dismiss" size="small" onClick={onDismissNotice} />
        </div>
      )}
      {pills.length > 0 && (
        <ul aria-label="Context" className="flex max-h-24 flex-wrap gap-1.5 overflow-y-auto px-2 pt-2">
          {pills.map((pill) => (
            <li key={pill.id} className="min-w-0">
              <ContextPillChip pill={pill} onRemove={() => onRemovePill(pill.id)} />
            </li>
          ))}
        </ul>
      )}
    </>
  );
}
