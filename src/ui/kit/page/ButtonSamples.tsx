/*
 * Shows the button controls in their variants on the kit page, each group inside a Sample that
 * names it and says when to take it. One list of kinds feeds four rows, so the same four buttons
 * appear plain, small, disabled and busy. Two pieces of local state make a pin button and a timed
 * button respond; the file buttons answer with a toast or a download.
 */
import { Download, PanelRight, Pin, Play, Plus, Settings, Trash2 } from "lucide-react";
import { useState } from "react";
import { Button } from "../controls/Button.tsx";
import { CopyButton } from "../controls/CopyButton.tsx";
import { FileButton } from "../controls/FileButton.tsx";
import { IconButton } from "../controls/IconButton.tsx";
import { downloadText } from "../download-text.ts";
import { showToast } from "../overlays/show-toast.ts";
import { Row, Sample } from "./Sample.tsx";

/**
 * The order here is the order in each of the four rows, and kind doubles as the React key, so it
 * has to stay unique. "as const" keeps each kind a literal such as "primary" rather than a plain
 * string. The small row leaves the icon out.
 */
const kinds = [
  { kind: "primary", icon: Play, label: "Run plan" },
  { kind: "secondary", icon: Plus, label: "New chat" },
  { kind: "quiet", icon: Settings, label: "Settings" },
  { kind: "danger", icon: Trash2, label: "Delete" },
] as const;

export function ButtonSamples() {
  // Drives only the pin button of normal size. The small one beside it has a fixed isPressed and
  // no handler, so it stays pressed.
  const [isPinned, setIsPinned] = useState(true);
  // Belongs to the last button alone; the four before it in that row are given isBusy outright and
  // never leave that state.
  const [isBusy, setIsBusy] = useState(false);

  function work() {
    setIsBusy(true);
    // The 3000 ms belong to the label "Work for 3 seconds", so the two change together.
    setTimeout(() => setIsBusy(false), 3000);
  }

  // The chosen files' names are joined into one toast: a.txt and b.txt give "Chosen: a.txt,
  // b.txt".
  return (
    <>
      <Sample name="Button" file="controls/Button.tsx" use="One primary button a card, dialog or panel. The label says what happens.">
        <Row>
          {kinds.map(({ kind, icon, label }) => (
            <Button key={kind} kind={kind} icon={icon}>
              {label}
            </Button>
          ))}
        </Row>
        <Row>
          {kinds.map(({ kind, label }) => (
            <Button key={kind} kind={kind} size="small">
              {label}
            </Button>
          ))}
        </Row>
        <Row>
          {kinds.map(({ kind, icon, label }) => (
            <Button key={kind} kind={kind} icon={icon} disabled>
              {label}
            </Button>
          ))}
        </Row>
        <Row>
          {kinds.map(({ kind, icon, label }) => (
            <Button key={kind} kind={kind} icon={icon} isBusy>
              {label}
            </Button>
          ))}
          <Button isBusy={isBusy} onClick={work}>
            Work for 3 seconds
          </Button>
        </Row>
      </Sample>
      <Sample name="IconButton" file="controls/IconButton.tsx" use="In bars and rows. Its label is the tooltip and the name that screen readers say.">
        <Row>
          <IconButton icon={Settings} label="Settings" keys="Ctrl ," />
          <IconButton icon={PanelRight} label="Show the dock" kind="secondary" />
          <IconButton icon={Pin} label="Keep on top" isPressed={isPinned} onClick={() => setIsPinned(!isPinned)} />
          <IconButton icon={Trash2} label="Delete" kind="danger" />
          <IconButton icon={Plus} label="Add" kind="primary" />
          <IconButton icon={Settings} label="Settings" disabled />
          <IconButton icon={Settings} label="Settings, small" size="small" />
          <IconButton icon={Pin} label="Keep on top, small" size="small" isPressed />
        </Row>
      </Sample>
      <Sample name="CopyButton" file="controls/CopyButton.tsx" use="Copies, and shows for a moment that it did. For a button of your own: useCopyFeedback.">
        <Row>
          <code className="font-mono text-code text-soft">npm start</code>
          <CopyButton getText={() => "npm start"} label="Copy the command" />
        </Row>
      </Sample>
      <Sample name="FileButton" file="controls/FileButton.tsx" use="Lets the owner choose files. The other way round: downloadText.">
        <Row>
          <FileButton allowsSeveral onFiles={(files) => showToast(`Chosen: ${files.map((file) => file.name).join(", ")}`)}>
            Choose files
          </FileButton>
          <Button icon={Download} onClick={() => downloadText("notes.txt", "Written in the kit.")}>
            Save notes
          </Button>
        </Row>
      </Sample>
    </>
  );
}
