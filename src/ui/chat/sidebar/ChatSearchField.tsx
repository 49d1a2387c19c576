import { Search } from "lucide-react";
import { frameLayout } from "../../frame/frame-layout.ts";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { KeyHint } from "../../kit/signs/KeyHint.tsx";

interface ChatSearchFieldProps {
  query: string;
  onChange: (query: string) => void;
  /** Opens the first chat that was found. */
  onSubmit: () => void;
  /** Goes to the list below. */
  onLeave: () => void;
}

const fieldId = "chat-search";

export function ChatSearchField({ query, onChange, onSubmit, onLeave }: ChatSearchFieldProps) {
  return (
    <div className="relative">
      <TextInput
        id={fieldId}
        type="search"
        enterKeyHint="search"
        icon={Search}
        aria-label="Search conversations"
        placeholder="Search"
        value={query}
        onChange={onChange}
        onKeyDown={(event) => {
          if (event.nativeEvent.isComposing) return;
          if (event.key === "ArrowDown") onLeave();
          else if (event.key === "Enter") onSubmit();
          else if (event.key === "Escape" && query) onChange("");
          else return;
          event.preventDefault();
          event.stopPropagation();
        }}
      />
      {!query && (
        <span className="pointer-events-none absolute inset-y-0 right-2 flex items-center">
          <KeyHint keys="Ctrl K" />
        </span>
      )}
    </div>
  );
}

/** From anywhere: the sidebar opens for it. */
export function searchChats(): void {
  if (!document.getElementById(fieldId)) frameLayout.openSidebar();
  requestAnimationFrame(() => {
    const field = document.getElementById(fieldId);
    field?.focus();
    if (field instanceof HTMLInputElement) field.select();
  });
}
