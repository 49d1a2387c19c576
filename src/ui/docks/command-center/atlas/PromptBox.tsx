import { SendHorizontal } from "lucide-react";
import { observable } from "#platform/state/observable.ts";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { Form, submitOnEnter } from "../../../kit/fields/Form.tsx";
import { TextArea } from "../../../kit/fields/TextArea.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";

interface PromptBoxProps {
  /** What the text is about, also shown while there is none. */
  label: string;
  /** Where it answers false, the text comes back. */
  onSend: (text: string) => void | Promise<boolean>;
}

/** By project and place: he may look at another place before he goes on writing. */
const drafts = observable<Readonly<Record<string, string>>>({});

/** Takes what the owner wants done with the place he has chosen. */
export function PromptBox({ label, onSend }: PromptBoxProps) {
  const place = `${useServiceState(shownProject, (project) => project?.id)} ${label}`;
  const text = useServiceState(drafts, (all) => all[place] ?? "");
  const setText = (next: string) => drafts.update((all) => ({ ...all, [place]: next }));

  async function send() {
    const written = text.trim();
    if (!written) return;
    setText("");
    if ((await onSend(written)) === false) setText(drafts.getState()[place] || written);
  }

  return (
    <Form onSubmit={() => void send()} className="flex items-end gap-1.5">
      <TextArea aria-label={label} placeholder={label} rows={1} value={text} onChange={setText} onKeyDown={submitOnEnter} />
      <IconButton type="submit" icon={SendHorizontal} label="Send to the chat" kind="secondary" disabled={!text.trim()} />
    </Form>
  );
}
