import { X } from "lucide-react";
import { atlasStatusStyle } from "#workbench/atlas/atlas-status-style.ts";
import type { DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import { ProgressBar } from "../../kit/signs/ProgressBar.tsx";
import type { SendPanelPrompt } from "../app/send-panel-prompt.ts";
import type { AssignableBot } from "./atlas/assign-section.ts";
import { AssignMenu } from "./atlas/AssignMenu.tsx";
import { workflowPrompt } from "./atlas/branch-prompts.ts";
import { FileNames } from "./atlas/FileNames.tsx";
import type { Notices } from "./atlas/Notice.tsx";
import { PromptBox } from "./atlas/PromptBox.tsx";
import type { SectionInspectorSelection } from "./inspected-section.ts";

interface SectionInspectorProps {
  cwd: string;
  selection: SectionInspectorSelection;
  focusedBotName: string | undefined;
  notices: Notices;
  onAssign: (bot: AssignableBot, card: DroppedAtlasCard) => void;
  onSendPrompt: SendPanelPrompt;
  onClose: () => void;
}

export function SectionInspector({ cwd, selection, focusedBotName, notices, onAssign, onSendPrompt, onClose }: SectionInspectorProps) {
  const { title, route, status, progressPct, hasRuntimeFault, assignedBotName, files, description, rawNode } = selection;
  const { label, tone } = atlasStatusStyle(status, "human_tree", hasRuntimeFault);
  return (
    <section aria-label={title} className="flex flex-col gap-2 border-t border-line p-3">
      <header className="flex items-center gap-2">
        <h2 className="min-w-0 truncate text-title font-semibold">{title}</h2>
        <Pill tone={tone}>{label}</Pill>
        <span className="min-w-0 flex-1 truncate text-right font-mono text-label text-soft">{route}</span>
        <IconButton icon={X} size="small" label="Close" onClick={onClose} />
      </header>
      <p className="text-soft">{assignedBotName ? `${description} · ${assignedBotName}` : description}</p>
      {progressPct > 0 && progressPct < 100 && <ProgressBar label={`Progress of ${title}`} value={progressPct / 100} tone={tone} isThin />}
      <div><AssignMenu cwd={cwd} node={rawNode} notices={notices} onAssign={onAssign} /></div>
      <PromptBox
        label={`What should change in ${title}?`}
        onSend={(text) => onSendPrompt(workflowPrompt({ layer: "human_tree", title, node: rawNode, focusedBotName }, text), { ownersWords: text, hasTyped: true, label: `${title}: ${text}` })}
      />
      <FileNames label="Files" files={files} />
    </section>
  );
}
