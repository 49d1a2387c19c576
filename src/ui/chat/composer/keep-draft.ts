import { z } from "zod";
import { composerDraft, returnToComposer, type DraftContent } from "#conversation/session/composer-draft.ts";
import { contextPillSchema } from "#conversation/session/context-pill.ts";
import { isOwnersPrompt } from "#turn/send-chat-options.ts";
import { turnState } from "#turn/turn-state.ts";
import { detectTypedSecret, withoutTypedSecrets } from "../secure/typed-secret.ts";
import { outgoingMessages } from "./sending/outgoing-messages.ts";

const key = "daravor_composer_draft_v2";
/** Writing a long text again for each letter would slow the typing down. */
const pauseMs = 500;

const storedSchema = z.object({ text: z.string(), pills: z.array(contextPillSchema) });
type KeptDraft = Pick<DraftContent, "text" | "pills">;

/** What the owner typed and nobody has read yet outlasts a reload, in this window. Gives back what ends that. */
export function keepDraft(): () => void {
  const kept = read();
  const { text, pills } = composerDraft.getState();
  if (kept && !text && pills.length === 0) returnToComposer([kept]);

  let timer: ReturnType<typeof setTimeout> | undefined;
  const storeNow = () => {
    clearTimeout(timer);
    timer = undefined;
    store(unreadDraft());
  };
  const storeSoon = () => {
    clearTimeout(timer);
    timer = setTimeout(storeNow, pauseMs);
  };
  const stops = [composerDraft, turnState, outgoingMessages].map((source) => source.subscribe(storeSoon));
  addEventListener("pagehide", storeNow);
  return () => {
    stops.forEach((stop) => stop());
    removeEventListener("pagehide", storeNow);
    if (timer) storeNow();
  };
}

function store(draft: KeptDraft): void {
  try {
    const isWorthKeeping = draft.text || draft.pills.length > 0;
    // The browser writes it to the disk, where no secret may stand.
    if (isWorthKeeping && !detectTypedSecret(draft.text)) sessionStorage.setItem(key, JSON.stringify(draft));
    else sessionStorage.removeItem(key);
  } catch {
    // Full or forbidden: then it lasts as long as the page.
  }
}

function read(): KeptDraft | null {
  try {
    return storedSchema.parse(JSON.parse(sessionStorage.getItem(key) ?? ""));
  } catch {
    return null;
  }
}

/** What waits for its turn, what is on its way there, and what stands in the text field. */
function unreadDraft(): KeptDraft {
  const waiting = turnState.getState().waitingPrompts.filter(({ options }) => isOwnersPrompt(options));
  const parts: KeptDraft[] = [
    ...waiting.map(({ text, options }) => options.composed ?? { text, pills: [] }),
    ...outgoingMessages.getState(),
    composerDraft.getState(),
  ];
  const text = parts.map((part) => part.text).filter(Boolean).join("\n\n");
  return { text: withoutTypedSecrets(text), pills: parts.flatMap(({ pills }) => pills) };
}
