import { SendHorizontal } from "lucide-react";
import { useState } from "react";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { Form, submitOnEnter } from "../../../kit/fields/Form.tsx";
import { TextArea } from "../../../kit/fields/TextArea.tsx";

interface PromptBoxProps {
  /** What the text is about, also shown while there is none. */
  label: string;
  /** Where it answers false, the text comes back. */
  onSend: (text: string) => void | Promise<boolean>;
}

/** Takes what the owner wants done with the place he has chosen. */
export function PromptBox({ label, onSend }: PromptBoxProps) {
  const [text, setText] = useState("");

  async function send() {
    const written = text.trim();
    if (!written) return;
    setText("");
    if ((await onSend(written)) === false) setText((next) => next || written);
  }

  return (
    <Form onSubmit={() => void send()} className="flex items-end gap-1.5">
      <TextArea aria-label={label} placeholder={label} rows={1} value={text} onChange={setText} onKeyDown={submitOnEnter} />
      <IconButton type="submit" icon={SendHorizontal} label="Send to the chat" kind="secondary" disabled={!text.trim()} />
    </Form>
  );
}
