import { AudioLines } from "lucide-react";
import { Suspense, useState, type ReactNode } from "react";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { botActions } from "../../bots/bot-actions.ts";
import { DeleteBotDialog } from "../../bots/DeleteBotDialog.tsx";
import { lazyPart } from "../../kit/lazy-part.ts";
import { ContextMenu } from "../../kit/overlays/ContextMenu.tsx";

const VoiceClipDialog = lazyPart(() => import("./VoiceClipDialog.tsx").then((module) => module.VoiceClipDialog));

/** A bot in the list, with what can be done for it. */
export function BotMenu({ bot, children }: { bot: BotRecord; children: ReactNode }) {
  const [isImporting, setIsImporting] = useState(false);
  const [isDeleting, setIsDeleting] = useState(false);
  return (
    <li className="min-w-0">
      <ContextMenu entries={[...botActions(bot, { onDelete: () => setIsDeleting(true) }), { label: "Import a voice…", icon: AudioLines, onSelect: () => setIsImporting(true) }]}>
        <div>{children}</div>
      </ContextMenu>
      <DeleteBotDialog bot={isDeleting ? bot : null} onClose={() => setIsDeleting(false)} />
      <Suspense>{isImporting && <VoiceClipDialog bot={bot} onClose={() => setIsImporting(false)} />}</Suspense>
    </li>
  );
}
