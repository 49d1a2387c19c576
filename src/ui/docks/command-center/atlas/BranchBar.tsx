/*
 * Names the chosen branch and sends requests about it to the chat, either the ready-made audit or
 * what the owner types. Both prompts are built from the same `branch`, and both tell the chat
 * whether they concern the whole project. Assigning and the live page need a node, so they are
 * missing when none is chosen.
 */
import { MonitorPlay, ShieldCheck } from "lucide-react";
import { oneLine } from "#common/text/one-line.ts";
import { summarizeSubtree } from "#workbench/atlas/atlas-subtree.ts";
import type { DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import type { AtlasLayer, AtlasNode } from "#workbench/atlas/atlas-types.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { sendPanelPrompt } from "../../app/send-panel-prompt.ts";
import type { AssignableBot } from "./assign-section.ts";
import { AssignMenu } from "./AssignMenu.tsx";
import { auditPrompt, workflowPrompt } from "./branch-prompts.ts";
import type { Notices } from "./Notice.tsx";
import { PromptBox } from "./PromptBox.tsx";

interface BranchBarProps {
  cwd: string;
  layer: AtlasLayer;
  /** What the whole tree is called. */
  title: string;
  /**
   * Undefined stands for the whole tree; name, prompts and buttons all follow from that.
   */
  node: AtlasNode | undefined;
  notices: Notices;
  onAssign: (bot: AssignableBot, card: DroppedAtlasCard) => void;
  /**
   * Offered only for a chosen node outside the architecture layer.
   */
  onOpenLivePage: () => void;
}

/** What the owner can do with the chosen branch of the map, or with all of it. */
export function BranchBar({ cwd, layer, title, node, notices, onAssign, onOpenLivePage }: BranchBarProps) {
  // `title` stays the name of the whole tree even when a node is chosen; `name` below is the one
  // that switches.
  const branch = { layer, title, node };
  const name = node?.title ?? title;
  const isAboutWholeProject = !node;
  const isCode = layer === "architecture";
  // Serves as button text, as the owner's words and in the label, so the chat repeats what was
  // pressed.
  const audit = isCode ? "Check its security" : "Test it end to end";
  // Taken from the whole subtree, unlike the number in a tree row. The 0 is never shown, since the
  // count appears only beside a node.
  const fileCount = node ? summarizeSubtree(node).files.length : 0;
  return (
    <footer className="flex shrink-0 flex-col gap-2 border-t border-line p-3">
      <p className="truncate">
        <span className="font-semibold">{name}</span>
        {node && <span className="text-soft">{fileCount === 1 ? " 1 file" : ` ${fileCount} files`}</span>}
      </p>
      <div className="flex flex-wrap gap-2">
        {node && !isCode && <Button size="small" icon={MonitorPlay} onClick={onOpenLivePage}>Open live page</Button>}
        {node && <AssignMenu cwd={cwd} node={node} notices={notices} onAssign={onAssign} />}
        <Button size="small" icon={ShieldCheck} onClick={() => sendPanelPrompt(auditPrompt(branch), { ownersWords: audit, label: `${audit}: ${oneLine(name)}`, isAboutWholeProject })}>
          {audit}
        </Button>
      </div>
      <PromptBox
        label={`What should change in ${name}?`}
        onSend={(text) => sendPanelPrompt(workflowPrompt(branch, text), { ownersWords: text, hasTyped: true, label: `${oneLine(name)}: ${text}`, isAboutWholeProject })}
      />
    </footer>
  );
}
