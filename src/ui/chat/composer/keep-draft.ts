import { z } from "zod";
import { composerDraft, returnToComposer, type DraftContent } from "#conversation/session/composer-draft.ts";
import { contextPillSchema } from "#conversation/session/context-pill.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { windowId } from "#platform/windows/broadcast.ts";
import { isOwnersPrompt } from "#turn/send-chat-options.ts";
import { turnState } from "#turn/turn-state.ts";
import { detectTypedSecret, withoutTypedSecrets } from "../secure/typed-secret.ts";
import { outgoingMessages } from "./sending/outgoing-messages.ts";

/** Writing a long text again for each letter would slow the typing down. */
const pauseMs = 500;
/** The browser may take its time to notice that a window is gone. */
const patienceMs = 1000;

type KeptDraft = Pick<DraftContent, "text" | "pills">;

const drafts = storedList({
  key: "daravor_composer_drafts_v1",
  schema: z.object({ windowId: z.string(), text: z.string(), pills: z.array(contextPillSchema).readonly() }),
  idOf: (draft) => draft.windowId,
});
let isWindowOpen = false;

/** What the owner typed and nobody has read yet outlasts the window: the next one that opens takes it over. Gives back what ends that. */
export function keepDraft(): () => void {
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
  if (!isWindowOpen) openWindow();
  return () => {
    stops.forEach((stop) => stop());
    removeEventListener("pagehide", storeNow);
    if (timer) storeNow();
  };
}

function openWindow(): void {
  isWindowOpen = true;
  // As long as it is held, other windows leave the draft alone.
  navigator.locks?.request(lockOf(windowId), () => new Promise(() => {})).catch(() => {});
  for (const draft of drafts.getState()) void takeOverWhenLeft(draft.windowId);
}

function store(draft: KeptDraft): void {
  const isWorthKeeping = draft.text || draft.pills.length > 0;
  // The browser writes it to the disk, where no secret may stand.
  const kept = isWorthKeeping && !detectTypedSecret(draft.text) ? [{ windowId, ...draft }] : [];
  drafts.update((all) => [...all.filter((other) => other.windowId !== windowId), ...kept]);
}

async function takeOverWhenLeft(otherWindow: string): Promise<void> {
  const takeOver = () => {
    const left = drafts.getState().filter((draft) => draft.windowId === otherWindow);
    returnToComposer(left);
    store(unreadDraft());
    drafts.update((all) => all.filter((draft) => draft.windowId !== otherWindow));
  };
  // Missing on addresses that the browser doesn't hold for secure.
  if (!navigator.locks) return takeOver();
  await navigator.locks.request(lockOf(otherWindow), { signal: AbortSignal.timeout(patienceMs) }, takeOver).catch(() => {});
}

function lockOf(id: string): string {
  return `daravor_composer_draft_${id}`;
}

/** What waits for its turn or for the owner to say whom it is for, what is on its way there, and what stands in the text field. */
function unreadDraft(): KeptDraft {
  const { routeClarification, waitingPrompts, givenBack } = turnState.getState();
  const waiting = [routeClarification ?? [], waitingPrompts, givenBack].flat().filter(({ options }) => isOwnersPrompt(options));
  const parts: KeptDraft[] = [
    ...waiting.map(({ text, options }) => options.composed ?? { text, pills: [] }),
    ...outgoingMessages.getState(),
    composerDraft.getState(),
  ];
  const text = parts.map((part) => part.text).filter(Boolean).join("\n\n");
  return { text: withoutTypedSecrets(text), pills: parts.flatMap(({ pills }) => pills) };
}
