/*
 * Shows one bot's face and voice studios as two tabs of a dialog, with a single status line that
 * both write to. The bot is read from botManager by its id, so the studios get the record as the
 * manager holds it.
 */
import { Activity, useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { TabbedDialog } from "../../kit/overlays/TabbedDialog.tsx";
import { FaceStudio } from "./FaceStudio.tsx";
import { VoiceStudio } from "./VoiceStudio.tsx";

const tabs = [{ id: "face", label: "Face" }, { id: "voice", label: "Voice" }] as const;

/** Where the owner gives a bot its face and voice. */
export function BotStudio({ botId, onClose }: { botId: string; onClose: () => void }) {
  const bot = useServiceState(botManager, ({ bots }) => bots.find(({ id }) => id === botId));
  const [tab, setTab] = useState<(typeof tabs)[number]["id"]>("face");
  const [status, setStatus] = useState("");
  // The bot may be missing from the list, for instance once deleted; then nothing is drawn. This
  // return must stay below the hooks, which have to run on every render.
  if (!bot) return null;

  // Clears the line, so that a message from one tab isn't read as one about the other.
  function openTab(next: typeof tab) {
    setTab(next);
    setStatus("");
  }

  // Activity keeps the state of the hidden tab, such as a half-written description, but takes down
  // its effects until it is shown again.
  return (
    <TabbedDialog isOpen onClose={onClose} title={`Face and voice of ${bot.name}`} status={status} tabs={tabs} current={tab} onChange={openTab}>
      <Activity mode={tab === "face" ? "visible" : "hidden"}><FaceStudio bot={bot} onStatus={setStatus} /></Activity>
      <Activity mode={tab === "voice" ? "visible" : "hidden"}><VoiceStudio bot={bot} onStatus={setStatus} /></Activity>
    </TabbedDialog>
  );
}
