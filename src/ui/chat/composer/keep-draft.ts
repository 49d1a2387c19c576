import { z } from "zod";
import { createId } from "#common/ids.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { composerDraft, returnToComposer } from "#conversation/session/composer-draft.ts";
import { contextPillSchema } from "#conversation/session/context-pill.ts";
import { pastedIn } from "#conversation/session/others-words.ts";
import { laterPart } from "#platform/later-part.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { windowId } from "#platform/windows/broadcast.ts";
import { isOwnersPrompt } from "#turn/send-chat-options.ts";
import { turnState, type RouteClarificationCard, type UnsentPrompt } from "#turn/turn-state.ts";
import { secretInDraft } from "../secure/secret-in-draft.ts";
import { withoutTypedSecrets } from "../secure/typed-secret.ts";
import { outgoingMessages } from "./sending/outgoing-messages.ts";

/** Writing a long text again for each letter would slow the typing down. */
const pauseMs = 500;
/** The host has the files themselves. What stands in the browser's store shares it with all else that the windows keep. */
const longestFile = 60_000;
/** On a busy machine, a browser takes seconds to notice that a window is gone. */
const closedWindowPatienceMs = 60_000;

const fileSchema = z.custom<ChatAttachment>((file) => z.object({ id: z.string(), name: z.string(), kind: z.string() }).safeParse(file).success);
const typedSchema = z.object({
  text: z.string(), pills: z.array(contextPillSchema).readonly(), pastes: z.array(z.string()).readonly().optional(), attachments: z.array(fileSchema).readonly().optional(),
});
type Typed = z.infer<typeof typedSchema>;
/** Whom he was asked about: the studio or this program. */
const questionSchema = z.object({
  platform: z.object({ id: z.string(), name: z.string(), shortName: z.string() }), reason: z.string(), noRouterOnline: z.boolean(),
});
const unreadSchema = typedSchema.extend({ sessionId: z.string(), question: questionSchema.optional() });
type Unread = z.infer<typeof unreadSchema>;
const draftSchema = typedSchema.extend({
  windowId: z.string(),
  /** Where it was written; "" where no chat was open. */
  sessionId: z.string().default(""),
  /** What has left the text field comes back with its own chat. */
  waiting: z.array(unreadSchema).readonly().default([]),
});

const drafts = storedList({
  key: "daravor_composer_drafts_v1",
  schema: draftSchema,
  idOf: (draft) => draft.windowId,
});
const givingBack = laterPart(() => import("#turn/give-back.ts"));
let isWindowOpen = false;

/** What the owner typed and nobody has read yet outlasts the window: the next one that opens takes it over. Gives back what ends that. */
export function keepDraft(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const storeNow = () => {
    clearTimeout(timer);
    timer = undefined;
    store();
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

function store(): void {
  const { text, pills, pastes, attachments } = composerDraft.getState();
  const [typed] = withoutSecrets([{ text, pills, pastes, attachments: attachments.flatMap(asKept) }]);
  const waiting = withoutSecrets(unreadPrompts());
  const kept = typed || waiting.length > 0 ? [{ windowId, sessionId: getCurrentChatSessionId(), text: "", pills: [], ...typed, waiting }] : [];
  drafts.update((all) => [...all.filter((other) => other.windowId !== windowId), ...kept]);
}

function asKept({ dataUrl = "", mediaUrl, keyframes: _tooLong, extractedText = "", ...file }: ChatAttachment): ChatAttachment[] {
  const address = dataUrl.length > longestFile || dataUrl.startsWith("blob:") ? mediaUrl : dataUrl;
  return address === undefined ? [] : [{ ...file, dataUrl: address, ...(mediaUrl && { mediaUrl }), ...(extractedText && { extractedText: extractedText.slice(0, longestFile) }) }];
}

/** The browser writes it to the disk, where no secret may stand. */
function withoutSecrets<Kept extends Typed>(parts: readonly Kept[]): Kept[] {
  return parts.map((part) => ({ ...part, text: withoutTypedSecrets(part.text) }))
    .map((part) => ({ ...part, pastes: pastedIn(part.text, part.pastes ?? []) }))
    .filter(({ text, pills, attachments = [] }) => (text || pills.length + attachments.length > 0) && !secretInDraft(text));
}

async function takeOverWhenLeft(otherWindow: string): Promise<void> {
  const takeOver = async () => {
    const left = drafts.getState().filter((draft) => draft.windowId === otherWindow);
    const isHere = ({ sessionId }: { sessionId: string }) => !sessionId || sessionId === getCurrentChatSessionId();
    returnToComposer(left.filter(isHere));
    const elsewhere = left.filter((draft) => !isHere(draft) && (draft.text || draft.pills.length + (draft.attachments?.length ?? 0) > 0));
    // Each goes in front of those that are there already.
    const waiting = [...elsewhere, ...left.flatMap((draft) => draft.waiting).toReversed().filter((prompt) => !isAskedAgain(prompt))];
    if (waiting.length > 0) {
      await givingBack.use(({ giveBack }) => {
        for (const { sessionId, text, pills, pastes, attachments = [] } of waiting) giveBack({ sessionId, text, attachments, options: { composed: { text, pills, pastes } } });
      });
    }
    store();
    drafts.update((all) => all.filter((draft) => draft.windowId !== otherWindow));
  };
  // Missing on addresses that the browser doesn't hold for secure.
  if (!navigator.locks) return takeOver();
  await navigator.locks.request(lockOf(otherWindow), { signal: AbortSignal.timeout(closedWindowPatienceMs) }, takeOver).catch(() => {});
}

function whoIsMeant({ platform: { id, name, shortName }, reason, noRouterOnline }: RouteClarificationCard): Unread["question"] {
  return { platform: { id, name, shortName }, reason, noRouterOnline };
}

/** Of what was more than words, only the text field can make a message again. */
function isAskedAgain({ sessionId, text, pills, pastes, question }: Unread): boolean {
  if (!question || pills.length > 0 || turnState.getState().routeClarification) return false;
  const options = { sessionId, ownersWords: text, composed: { text, pills, pastes } };
  turnState.patch({ routeClarification: { ...question, id: createId("clarify"), text, attachments: [], options } });
  return true;
}

function lockOf(id: string): string {
  return `daravor_composer_draft_${id}`;
}

/** What waits for its turn or for the owner to say whom it is for, and what is on its way there. */
function unreadPrompts(): Unread[] {
  const { routeClarification: asked, waitingPrompts, givenBack } = turnState.getState();
  const isOwners = ({ options }: Pick<UnsentPrompt, "options">) => isOwnersPrompt(options);
  const plain = ({ text, attachments, options }: Omit<UnsentPrompt, "sessionId">) => ({ text, pills: [], attachments: attachments.flatMap(asKept), ...options.composed });
  return [
    ...(asked && isOwners(asked) ? [{ ...plain(asked), sessionId: asked.options.sessionId ?? "", ...(asked.attachments.length === 0 && { question: whoIsMeant(asked) }) }] : []),
    ...[...waitingPrompts, ...givenBack].filter(isOwners).map((prompt) => ({ ...plain(prompt), sessionId: prompt.sessionId })),
    ...outgoingMessages.getState().map(({ sessionId, text, pills, pastes, attachments }) => ({ sessionId, text, pills, pastes, attachments: attachments.flatMap(asKept) })),
  ];
}
