/*
 * Sends the owner's words about one subsection, preceded by lines that say which card, files and
 * picked element are meant. The thread and the picked element belong to the parent: after a
 * successful send, `send` hands over the message and asks for the pick to be cleared. Its result
 * goes back to `PromptBox`.
 */
import { Crosshair } from "lucide-react";
import { oneLine } from "#common/text/one-line.ts";
import type { AtlasSection } from "#workbench/atlas/atlas-types.ts";
import { ComposerChip } from "../../../chat/composer/ComposerChip.tsx";
import { shortMoment } from "../../../kit/dates.ts";
import { sendPanelPrompt } from "../../app/send-panel-prompt.ts";
import { PromptBox } from "./PromptBox.tsx";

/**
 * Only what the owner sent is kept in this form, as the one role shows.
 */
export interface CardChatMessage {
  id: string;
  role: "user";
  label: string;
  text: string;
  /**
   * Milliseconds since the epoch, from `Date.now()`.
   */
  at: number;
}

interface CardAgentChatProps {
  section: AtlasSection;
  subsection: AtlasSection["subsections"][number];
  /** Where the owner is in his app. */
  route: string;
  thread: readonly CardChatMessage[];
  /**
   * Called only once a prompt has gone out, so a failed one never joins the thread.
   */
  onSent: (message: CardChatMessage) => void;
  /** What he has pointed at in the preview. */
  pickedElement: string | null;
  onUnpick: () => void;
}

/**
 * Limits the files named in the prompt: of 12, the first 8 go in. With none the line says "new
 * module".
 */
const shownFiles = 8;

/** Speaks to the bot that has the section; it answers in the main chat. */
export function CardAgentChat({ section, subsection, route, thread, onSent, pickedElement, onUnpick }: CardAgentChatProps) {
  // `||` rather than `??`, so that an empty label falls back as well.
  const bot = section.assignedBotLabel || "Vyra-Coder";

  async function send(text: string) {
    const about = [
      `[DIRECT CARD AGENT CHAT · ${section.title} / ${subsection.title} (${route}) · Assigned: ${bot}]`,
      `Scoped Files: ${subsection.files.slice(0, shownFiles).join(", ") || "new module"}`,
      ...(pickedElement ? [`Picked Live DOM Element: ${pickedElement}`] : []),
    ];
    // Titles and the page's text may not pass for lines of their own, such as the owner's request.
    const isSent = await sendPanelPrompt([...about.map(oneLine), `Owner Request: ${text}`].join("\n"), { ownersWords: text, hasTyped: true, label: `${oneLine(section.title)}: ${text}` });
    // Leaves thread and picked element untouched, so that the same request can be tried again.
    if (!isSent) return false;
    // Read once, so that id and time agree: 1700000000000 gives the id "u_1700000000000".
    const at = Date.now();
    // Keeps the bare text; the context lines went only into the prompt.
    onSent({ id: `u_${at}`, role: "user", label: `You → ${bot}`, text, at });
    onUnpick();
    return true;
  }

  return (
    <section aria-label={`Chat about ${subsection.title}`} className="flex flex-col gap-2">
      {thread.length > 0 && (
        <ol className="flex max-h-40 flex-col gap-2 overflow-y-auto">
          {thread.map(({ id, label, text, at }) => (
            <li key={id}>
              <p className="flex justify-between gap-2 text-label text-soft">
                <span className="truncate">{label}</span>
                <time className="shrink-0 tabular-nums">{shortMoment(at)}</time>
              </p>
              <p className="wrap-anywhere whitespace-pre-wrap">{text}</p>
            </li>
          ))}
        </ol>
      )}
      {pickedElement && (
        <ComposerChip tone="waiting" icon={Crosshair} description={pickedElement} removeLabel="Take off" onRemove={onUnpick}>
          {pickedElement}
        </ComposerChip>
      )}
      <PromptBox label={`What should change in ${subsection.title}?`} onSend={send} />
    </section>
  );
}
