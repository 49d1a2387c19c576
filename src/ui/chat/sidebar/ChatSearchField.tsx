/*
 * A search field that keeps no text of its own: the query comes from the parent and each change
 * goes back through onChange. Enter and the down arrow hand over to the list of results, Escape
 * and the button clear the text. searchChats reaches the field from outside by its id, not through
 * React.
 */
import { Search, X } from "lucide-react";
import { useRef } from "react";
import { flushSync } from "react-dom";
import { frameLayout } from "../../frame/frame-layout.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { KeyHint } from "../../kit/signs/KeyHint.tsx";
import { useFieldEscape } from "./use-field-escape.ts";

interface ChatSearchFieldProps {
  query: string;
  onChange: (query: string) => void;
  /** Opens the first chat that was found. */
  onSubmit: () => void;
  /** Goes to the list below. */
  onLeave: () => void;
}

/**
 * Fixed, because searchChats looks the field up by it; two such fields on one page would share the
 * id.
 */
const fieldId = "chat-search";

export function ChatSearchField({ query, onChange, onSubmit, onLeave }: ChatSearchFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  const clear = () => {
    onChange("");
    field.current?.focus();
  };
  // The result tells whether there was something to clear: with "tax" in the field it is emptied
  // and the result is true, with a blank field nothing changes and it is false.
  useFieldEscape(field, () => {
    if (query) clear();
    return query !== "";
  });

  return (
    <div className="relative">
      <TextInput
        ref={field}
        id={fieldId}
        type="search"
        enterKeyHint="search"
        icon={Search}
        aria-label="Search conversations"
        placeholder="Search"
        className="[&>input]:pr-8 pointer-coarse:[&>input]:pr-10"
        value={query}
        onChange={onChange}
        onKeyDown={(event) => {
          // While an input method composes a word, Enter and the arrows belong to its list of
          // candidates.
          if (event.nativeEvent.isComposing) return;
          if (event.key === "ArrowDown") onLeave();
          else if (event.key === "Enter") onSubmit();
          else return;
          // Reached only by the two keys handled above, so typing keeps its normal effect.
          event.preventDefault();
        }}
      />
      <span className="pointer-events-none absolute inset-y-0 right-0.5 flex items-center *:pointer-events-auto">
        {query ? (
          <IconButton icon={X} label="Clear the search" size="small" onClick={clear} />
        ) : (
          <span className="pointer-events-none! pr-1.5">
            <KeyHint keys="Ctrl K" />
          </span>
        )}
      </span>
    </div>
  );
}

/** From anywhere: the sidebar opens for it. What is typed next already counts. */
export function searchChats(): void {
  // Without flushSync the sidebar might be drawn only after this function has ended, and the
  // lookup below would find no field.
  if (!document.getElementById(fieldId)) flushSync(frameLayout.openSidebar);
  const field = document.getElementById(fieldId);
  field?.focus();
  if (field instanceof HTMLInputElement) field.select();
}
