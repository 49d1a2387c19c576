/*
 * Lets the owner edit a title in place and tells the parent the outcome through `onDone`; nothing
 * is stored here. Submitting the form or leaving it saves, while Escape and the X give up.
 */
import { Check, X } from "lucide-react";
import { useEffect, useRef, useState, type FocusEvent } from "react";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { useFieldEscape } from "./use-field-escape.ts";

interface RenameFieldProps {
  title: string;
  /** Without a title, all stays as it was. */
  onDone: (title?: string) => void;
}

export function RenameField({ title, onDone }: RenameFieldProps) {
  const [text, setText] = useState(title);
  const input = useRef<HTMLInputElement>(null);
  // Runs once, when the field appears. Selecting again later would let the next key wipe out what
  // was typed.
  useEffect(() => {
    input.current?.focus();
    input.current?.select();
  }, []);

  // "Tea" left as "Tea" counts as no change and hands over undefined. An emptied field hands over
  // "", which is a change.
  const save = () => onDone(text === title ? undefined : text);

  useFieldEscape(input, () => {
    onDone();
    return true;
  });

  // Focus that moves to one of the form's own buttons doesn't save, or the text would be saved
  // before Cancel is heard.
  function saveWhenLeft({ currentTarget, relatedTarget }: FocusEvent<HTMLInputElement>) {
    // The window itself may lose the focus: the owner comes back to what he was writing.
    if (document.hasFocus() && !currentTarget.form?.contains(relatedTarget)) save();
  }

  return (
    <Form className="flex min-h-row items-center gap-0.5" onSubmit={save}>
      <TextInput
        ref={input}
        aria-label="Title"
        dir="auto"
        value={text}
        onChange={setText}
        onBlur={saveWhenLeft}
        className="flex-1"
      />
      <IconButton icon={Check} label="Save the title" size="small" type="submit" />
      <IconButton icon={X} label="Cancel" size="small" onClick={() => onDone()} />
    </Form>
  );
}
