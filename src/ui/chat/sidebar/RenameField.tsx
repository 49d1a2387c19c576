import { Check, X } from "lucide-react";
import { useEffect, useRef, useState, type FocusEvent } from "react";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";

interface RenameFieldProps {
  title: string;
  /** Without a title, all stays as it was. */
  onDone: (title?: string) => void;
}

export function RenameField({ title, onDone }: RenameFieldProps) {
  const [text, setText] = useState(title);
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    input.current?.focus();
    input.current?.select();
  }, []);

  function saveWhenLeft({ currentTarget, relatedTarget }: FocusEvent<HTMLInputElement>) {
    // The window itself may lose the focus: the owner comes back to what he was writing.
    if (document.hasFocus() && !currentTarget.form?.contains(relatedTarget)) onDone(text);
  }

  return (
    <form
      className="flex min-h-row items-center gap-0.5"
      onSubmit={(event) => {
        event.preventDefault();
        onDone(text);
      }}
    >
      <TextInput
        ref={input}
        aria-label="Title"
        dir="auto"
        value={text}
        onChange={setText}
        onBlur={saveWhenLeft}
        onKeyDown={(event) => {
          if (event.key !== "Escape") return;
          // Else it would close the sheet that the list stands in.
          event.preventDefault();
          event.stopPropagation();
          onDone();
        }}
        className="flex-1"
      />
      <IconButton icon={Check} label="Save the title" size="small" type="submit" />
      <IconButton icon={X} label="Cancel" size="small" onClick={() => onDone()} />
    </form>
  );
}
