/*
 * Lets the owner write to one program and hands the trimmed text to onSend, with a project folder
 * where the words may be about another project than the one on screen. The text, the message it
 * answers and the choice of project are local state. The field is emptied before the sending is
 * done and gets its words back when onSend answers false.
 */
import { Send } from "lucide-react";
import { useState } from "react";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { hasOpen } from "#projects/coder/coding-programs.ts";
import { nameWithCompany } from "#projects/hub/project-records.ts";
import type { RelayOptions } from "#workbench/platforms/direct-platform-relay.ts";
import { useOtherProject } from "../../chat/cards/use-other-project.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { Form, submitOnEnter } from "../../kit/fields/Form.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { TextArea } from "../../kit/fields/TextArea.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

interface ProgramMessageBoxProps {
  platformId: string;
  name: string;
  /** What the owner's next words answer. */
  answered: BridgeMessage | undefined;
  /** False when the text has to stay in its field. */
  onSend: (text: string, about: Pick<RelayOptions, "projectPath">) => Promise<boolean>;
}

/** The program may be at work for several companies: the owner answers the one that has spoken last, unless he says otherwise. */
export function ProgramMessageBox({ platformId, name, answered: newest, onSend }: ProgramMessageBoxProps) {
  const [text, setText] = useState("");
  // What comes while he writes isn't what he answers.
  const [begunFor, setBegunFor] = useState(newest);
  // An empty field answers the newest message, a filled one the message that stood there at the
  // first keystroke. If A is the newest when he types "o" and B comes after that, the box goes on
  // answering A until the field is empty again.
  const answered = text ? begunFor : newest;
  const [isForShown, setForShown] = useState(false);
  const shown = useServiceState(shownProject);
  const other = useOtherProject(answered?.projectPath);
  const folder = answered?.projectPath ?? "";
  // Needs a connected copy of this very platform that has the folder open. Otherwise the choice
  // isn't offered and no folder is sent.
  const isOpenThere = useBrowserAgent(({ bridgePrograms }) => bridgePrograms.some((copy) => copy.platform === platformId && copy.isConnected && hasOpen(copy, folder)));
  const mayMeanOther = other !== "" && isOpenThere;

  function write(next: string) {
    // Takes the value of the last draw: at the first keystroke that is the newest message, later
    // it is begunFor itself, so more typing doesn't move it.
    setBegunFor(answered);
    setText(next);
  }

  async function send() {
    const written = text.trim();
    if (!written) return;
    setText("");
    // The choice of project falls back to the other one only after a success. After a failure,
    // what he typed meanwhile goes below the old words: "fix it" and a later "and test" become two
    // lines.
    if (await onSend(written, mayMeanOther && !isForShown ? { projectPath: folder } : {})) setForShown(false);
    else setText((next) => (next.trim() ? `${written}\n${next}` : written));
  }

  return (
    <Form className="flex flex-col gap-2" onSubmit={() => void send()}>
      {mayMeanOther && shown && (
        <Select
          label="About which project"
          options={[{ value: "other", label: `About ${other}` }, { value: "shown", label: `About ${nameWithCompany(shown)}` }]}
          value={isForShown ? "shown" : "other"}
          onChange={(meant) => setForShown(meant === "shown")}
        />
      )}
      <div className="flex items-end gap-2">
        <TextArea rows={1} aria-label={`Message to ${name}`} placeholder={`Write to ${name}`} value={text} onChange={write} onKeyDown={submitOnEnter} />
        <IconButton type="submit" icon={Send} label="Send" disabled={!text.trim()} />
      </div>
    </Form>
  );
}
