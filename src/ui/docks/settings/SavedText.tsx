import { useEffect, useRef, useState } from "react";
import { TextInput } from "../../kit/fields/TextInput.tsx";

interface SavedTextProps {
  label?: string;
  value: string;
  /** Gets the text without blanks around it, once the owner is done with it: half an address must not come into force. */
  onSave: (text: string) => void;
  placeholder?: string;
  inputMode?: "decimal" | "url";
}

export function SavedText({ label, value, onSave, ...rest }: SavedTextProps) {
  const [draft, setDraft] = useState<string | null>(null);
  const save = useRef(() => {});

  useEffect(() => {
    save.current = () => {
      if (draft !== null && draft.trim() !== value) onSave(draft.trim());
      setDraft(null);
    };
  });
  // The field may vanish with what was typed in it.
  useEffect(() => () => save.current(), []);

  return (
    <TextInput
      {...rest}
      aria-label={label}
      value={draft ?? value}
      onChange={setDraft}
      onBlur={() => save.current()}
      onKeyDown={(event) => event.key === "Enter" && save.current()}
      spellCheck={false}
      autoComplete="off"
    />
  );
}
