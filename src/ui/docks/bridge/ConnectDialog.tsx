/*
 * Asks which program writes the code, has the shell add it to the bridge, and then shows the setup
 * text that came back. The state `added` decides between the two steps: null means the question, a
 * value means the instructions, and it also changes the title and buttons. The second step watches
 * the bridge's list of programs and reports when the new one has connected. Closing forgets the
 * answer, so the next opening begins with the question.
 */
import { useState } from "react";
import type { BridgeOperations } from "#common/operations/bridge-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { isCodingProgram } from "#projects/coder/coding-programs.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { CopyButton } from "../../kit/controls/CopyButton.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";
import { Dialog } from "../../kit/overlays/Dialog.tsx";
import { programKinds, type ProgramKind } from "./program-kinds.ts";

/**
 * Just the successful answer of the shell call, taken from the operation's own type, so a change
 * there shows up here at compile time.
 */
type AddedProgram = Extract<Awaited<ReturnType<BridgeOperations["bridgeAddProgram"]>>, { ok: true }>;

interface ConnectDialogProps {
  isOpen: boolean;
  onClose: () => void;
}

/** He has told where he writes code as he began with the studio. */
function usualKind(): ProgramKind {
  const { preferredIde, experienceModes = [] } = loadSettings();
  // Only who builds software was asked.
  if (!experienceModes.includes("developer_architect")) return "claude_code";
  // "custom_cli" is named "other" in the list. Any other setting must match a listed value; an
  // unknown or unset one falls back to "claude_code".
  return preferredIde === "custom_cli" ? "other" : (programKinds.find(({ value }) => value === preferredIde)?.value ?? "claude_code");
}

/** Lets a coding program onto the bridge. What it needs for that is shown this once. */
export function ConnectDialog({ isOpen, onClose }: ConnectDialogProps) {
  // The function itself is passed, not its result, so settings are read on the first render alone.
  // A choice made here outlasts closing while the dialog stays mounted.
  const [kind, setKind] = useState(usualKind);
  const [added, setAdded] = useState<AddedProgram | null>(null);
  const [error, setError] = useState("");
  const { label, place } = programKinds.find(({ value }) => value === kind) ?? programKinds[0];

  async function connect() {
    // A rejected call is turned into an answer by `asFailure`. Without a bridge or method the
    // answer is undefined, and the general sentence below is shown.
    const answer = await getShellBridge()?.bridgeAddProgram?.({ platform: kind }).catch(asFailure);
    if (answer?.ok) setAdded(answer);
    setError(answer?.ok ? "" : (answer?.error ?? "The studio's program on this computer doesn't answer."));
  }

  // Dropping `added` also drops the setup text with its key, which this dialog can't bring back.
  function close() {
    onClose();
    setAdded(null);
    setError("");
  }

  const buttons = added
    ? <Button kind="primary" onClick={close}>Done</Button>
    : <><Button onClick={close}>Cancel</Button><Button kind="primary" onClick={connect}>Connect</Button></>;
  return (
    <Dialog isOpen={isOpen} onClose={close} title={added ? `Connect ${label}` : "Connect a coding program"} buttons={buttons}>
      {added ? <Setup added={added} name={label} place={place} /> : (
        <Field label="Which program writes your code?" error={error}>
          <Select options={programKinds} value={kind} onChange={setKind} />
        </Field>
      )}
    </Dialog>
  );
}

function Setup({ added: { program, setup }, name, place }: { added: AddedProgram; name: string; place: string }) {
  // Matched by the id that was just given out, so another connected program of the same kind
  // doesn't count.
  const isConnected = useBrowserAgent(({ bridgePrograms }) => bridgePrograms.some(({ id, isConnected: isThere }) => id === program.id && isThere));
  return (
    <ol className="flex list-decimal flex-col gap-4 pl-5 marker:text-soft">
      <li>
        <p>{`${place}.`}</p>
        <div className="mt-2 flex items-start gap-1 rounded-control border border-line bg-window py-1 pr-1 pl-3">
          <code className="min-w-0 flex-1 py-1 font-mono text-code wrap-anywhere whitespace-pre-wrap">{setup}</code>
          <CopyButton label="Copy" getText={() => setup} />
        </div>
        <p className="mt-1 text-soft">It holds a key to your studio and is shown only now.</p>
      </li>
      {isCodingProgram(program) && <li>Tell it: “Take tasks from the studio.”</li>}
      <li className="list-none">
        <StatusLine tone={isConnected ? "done" : "waiting"}>{isConnected ? `${name} is connected` : `Waiting for ${name}`}</StatusLine>
      </li>
    </ol>
  );
}
