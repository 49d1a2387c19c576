import { Check, X } from "lucide-react";
import { useEffect, useRef, useState } from "react";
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
  useEffect(() => input.current?.select(), []);

  return (
    <form
      className="flex min-h-row items-center gap-0.5"
      onSubmit={(event) => {
        event.preventDefault();
        onDone(text.trim());
      }}
    >
      <TextInput
        ref={input}
        aria-label="Title"
        value={text}
        onChange={setText}
        onKeyDown={(event) => event.key === "Escape" && onDone()}
        className="flex-1"
      />
      <IconButton icon={Check} label="Rename" size="small" type="submit" />
      <IconButton icon={X} label="Cancel" size="small" onClick={() => onDone()} />
    </form>
  );
}
