import { noteTypedPassword } from "#common/vault/typed-passwords.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { secretInDraft } from "./secret-in-draft.ts";
import type { TypedSecretDetection } from "./typed-secret.ts";

export interface OpenSecureBlock {
  /** Another number is another form. */
  number: number;
  /** The chat that it was opened in, whose company the secret is for; "" before there is one. */
  sessionId: string;
  mode: "api_key" | "login" | "2fa";
  /** What it was opened for; the owner chose it from a menu without. */
  detection: TypedSecretDetection | null;
  /** A message waits for the owner's word. */
  isHoldingBack: boolean;
  /** For the model, of what the same message held before. */
  notes: string;
  /** The form only tells that it is done: the next message closes it. */
  isDone?: boolean;
  /** Since when the site waits for a code that it has sent to him. */
  awaitsCodeSince?: number;
}

let lastNumber = 0;
const openBlock = observable<OpenSecureBlock | null>(null);
export const secureBlock: Observable<OpenSecureBlock | null> = openBlock;

/** A key that is held down, or pressed twice by habit, is no answer to what appears meanwhile. */
const glanceMs = 700;
let asked: { secret: string; at: number } | null = null;
/** The number of the form that the owner sees. It loads with its first use, and until then nothing is an answer to it. */
let shownForm = 0;

export function noteFormShown(number: number): void {
  shownForm = number;
  if (asked) asked = { ...asked, at: Date.now() };
}

/**
 * Called with every text before it is sent. True keeps it in the composer: it holds a secret, and the owner is asked
 * first. Sending the same secret again is his answer.
 */
export function holdsBackSecret(text: string): boolean {
  const block = openBlock.getState();
  const detection = secretInDraft(text, block?.awaitsCodeSince !== undefined && isOnScreen(block));
  if (!detection) {
    openBlock.update((open) => (open?.isDone ? null : open));
    return false;
  }
  const isAnswer = asked?.secret === detection.secret && Date.now() - asked.at > glanceMs;
  if (isAnswer) {
    // The model that works with it gets it, and no other.
    noteTypedPassword(detection.secret);
    forgetAnswer();
    closeSecureBlock();
    return false;
  }
  askAbout(detection);
  return true;
}

function newBlock(given: Pick<OpenSecureBlock, "mode" | "detection" | "isHoldingBack" | "notes">): OpenSecureBlock {
  return { ...given, number: ++lastNumber, sessionId: chatStore.getState().activeSessionId };
}

export function isOnScreen({ sessionId }: OpenSecureBlock, activeSessionId = chatStore.getState().activeSessionId): boolean {
  return sessionId === "" || sessionId === activeSessionId;
}

/** Keeps a message back until the owner has said what becomes of its secret. */
export function askAbout(detection: TypedSecretDetection, notes = ""): void {
  const { secret, mode } = detection;
  openBlock.update((open) => {
    // What he has filled in meanwhile stays.
    if (open?.detection?.secret === secret && isOnScreen(open)) return { ...open, isHoldingBack: true };
    return newBlock({ mode, detection, isHoldingBack: true, notes });
  });
  asked = { secret, at: openBlock.getState()?.number === shownForm ? Date.now() : Infinity };
}

/** The owner has said that this secret may go to the model. */
export function letSecretPass(secret: string): void {
  asked = { secret, at: 0 };
}

export function noteFormDone(): void {
  openBlock.update((open) => open && { ...open, isDone: true });
}

export function noteCodeWanted(): void {
  openBlock.update((open) => open && { ...open, awaitsCodeSince: Date.now() });
}

export function forgetAnswer(): void {
  asked = null;
}

/** Opens the form for a secret, as the composer's menu does. */
export function openSecureBlock(mode: OpenSecureBlock["mode"], detection: TypedSecretDetection | null = null): void {
  openBlock.update(newBlock({ mode, detection, isHoldingBack: false, notes: "" }));
}

export function closeSecureBlock(): void {
  openBlock.update(null);
}

/** Leaves the owner a moment to read how it went. */
export function closeSecureBlockIn(ms: number): void {
  const closing = openBlock.getState()?.number;
  setTimeout(() => openBlock.update((open) => (open?.number === closing ? null : open)), ms);
}
