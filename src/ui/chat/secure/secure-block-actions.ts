import { describeSavedKey, describeSavedLogin, saveSecret, signInWithSaved, type SecureBlockFields } from "#agent/browser/vault/save-secret.ts";
import { siteNamed } from "#common/net/address.ts";
import { chatStore, getCurrentChatSessionId, messagesIn } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { changeDraft, composerDraft } from "#conversation/session/composer-draft.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { goOnWithCode, typeCodeForChat } from "#turn/answers/code-for-chat.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { askAbout, closeSecureBlockIn, forgetAnswer, noteCodeWanted, noteFormDone, type OpenSecureBlock } from "./secure-block.ts";
import { removedSecrets } from "./removed-secrets.ts";
import { secretInDraft } from "./secret-in-draft.ts";
import { vaultPlaceholder, withoutSavedSecret, type TypedSecretDetection } from "./typed-secret.ts";

const readingTimeMs = 1100;
const codeReadingTimeMs = 1200;

interface SecureBlockSave {
  typed: SecureBlockFields;
  block: OpenSecureBlock;
  /** Lets the agent go on with it. */
  shouldContinue: boolean;
  /** The owner has been asked for a user name, and has left it out again. */
  isNameless: boolean;
  /** Sends what stands in the composer, with a note for the model. */
  sendDraft: (note: string) => void;
  showStatus: (status: string) => void;
}

/**
 * Saves what stands in the form, and takes it out of the composer. True when the site asks for more than the password.
 * Rejects when the vault fails.
 */
export async function saveSecureBlockToVault(save: SecureBlockSave): Promise<boolean> {
  const { typed, block, shouldContinue, showStatus } = save;
  const sessionId = getCurrentChatSessionId();
  // While the vault is at work, an Enter in the composer doesn't send the secret after all.
  forgetAnswer();
  if (isPairedPhone()) return saveAtHome(save, sessionId);
  const saved = await saveSecret(typed);
  if (block.detection) takeOutOfDraft(block.detection, typed);
  if (saved.injectionError) showToast(`The key is in the vault only. ${saved.injectionError}`, { tone: "waiting" });

  if (typed.mode === "api_key" || !shouldContinue) {
    showStatus(`✅ Saved in the vault${saved.injected && `, and in the project's ${saved.injected}`}. ${BrandConfig.assistantName} can use it without seeing it.`);
    if (!shouldContinue) {
      noteFormDone();
      return false;
    }
    closeSecureBlockIn(readingTimeMs);
    tellAgent(describeSavedKey(saved, typed.envKey), `${saved.siteName} is in the vault`, sessionId, save);
    return false;
  }
  if (isOtherChatAtWork(sessionId)) {
    // It would take the page away from that task.
    showStatus("✅ Saved in the vault. Your task signs in with it, once the one at work is done.");
    closeSecureBlockIn(readingTimeMs);
    tellAgent(describeSavedLogin(saved, typed.username), `Saved the login for ${saved.siteName}`, sessionId, save);
    return false;
  }
  showStatus(`🔒 Saved in the vault. Signing in to ${saved.domain || saved.siteName}…`);
  const { ok, needsOwner, report, message } = await signInWithSaved(saved, typed.username);
  showStatus(report);
  // What went wrong takes longer to read.
  if (ok) closeSecureBlockIn(readingTimeMs);
  tellAgent(message, `${ok ? "Signed in to" : "Saved the login for"} ${saved.siteName}`, sessionId, save);
  if (needsOwner) noteCodeWanted();
  else noteFormDone();
  return needsOwner;
}

function isOtherChatAtWork(sessionId: string): boolean {
  const { busySessionId } = chatStore.getState();
  return busySessionId !== null && busySessionId !== sessionId;
}

/** The computer has the vault, and the page that asks. */
async function saveAtHome(save: SecureBlockSave, sessionId: string): Promise<boolean> {
  const { typed, block, shouldContinue, isNameless, showStatus } = save;
  const { tellDecision } = await import("#workbench/mission/phone/ask-home.ts");
  const { message, note, needsOwner, isIn, envKey } = await tellDecision({ about: "secret", secret: typed, isForNow: shouldContinue, isNameless, chatId: sessionId });
  if (block.detection) takeOutOfDraft(block.detection, { ...typed, envKey: envKey || typed.envKey });
  showStatus(message);
  if (needsOwner) noteCodeWanted();
  else noteFormDone();
  if (!shouldContinue) return false;
  const tell = () => tellAgent(note, `${typed.siteName || siteNamed(typed.url)} is in the vault`, sessionId, save);
  waiting = { after: messagesIn(sessionId).at(-1), sessionId, tell };
  // Before he has entered the code, the task could only ask for it.
  if (needsOwner) return true;
  // What the site has against his password takes longer to read.
  if (isIn) closeSecureBlockIn(readingTimeMs);
  continueAtHome();
  return false;
}

/** What the computer's task goes on with, unless the owner has written on since. */
let waiting: { after: ChatMessage | undefined; sessionId: string; tell: () => void } | null = null;

/** Once the owner has done what the site wanted beside the password. False where nothing waits for that. */
export function continueAtHome(): boolean {
  const { after, sessionId = "", tell } = waiting ?? {};
  waiting = null;
  if (!tell || messagesIn(sessionId).at(-1)?.id !== after?.id) return false;
  tell();
  return true;
}

/** Types a one-time code into the page that waits for it. It is kept nowhere. */
export async function typeOneTimeCode(code: string): Promise<string> {
  const sessionId = getCurrentChatSessionId();
  if (isPairedPhone()) {
    const { tellDecision } = await import("#workbench/mission/phone/ask-home.ts");
    try {
      const { message, note, needsOwner } = await tellDecision({ about: "code", code, chatId: sessionId });
      if (!needsOwner) {
        closeSecureBlockIn(codeReadingTimeMs);
        if (!continueAtHome()) goOnWithCode(sessionId, note);
      }
      return message;
    } catch (error) {
      return `⚠️ ${reasonOf(error)}`;
    }
  }
  const { ok, message } = await typeCodeForChat(code, sessionId);
  if (ok) closeSecureBlockIn(codeReadingTimeMs);
  return `${ok ? "✅" : "⚠️"} ${message}`;
}

/** The owner may have written on meanwhile. */
function takeOutOfDraft({ mode, secret, envKey = "" }: TypedSecretDetection, typed: SecureBlockFields): void {
  // It may have been found only in part, and completed in the form.
  const rest = typed.secret.startsWith(secret) ? typed.secret.slice(secret.length).trim() : "";
  // A password that is a word may mean just that elsewhere.
  const isWord = /^\p{L}+$/u.test(secret);
  changeDraft(({ text }) => {
    if (mode === "api_key") {
      const whole = text.includes(typed.secret) ? typed.secret : secret;
      return { text: text.replaceAll(whole || secret, () => vaultPlaceholder(typed.envKey || envKey)) };
    }
    const standing = secretInDraft(text);
    const stripped = standing?.secret === secret ? withoutSavedSecret(text, standing, rest) : text;
    return { text: isWord ? stripped : stripped.replaceAll(secret, () => "•••") };
  });
  removedSecrets.update((count) => count + 1);
}

/** Together with the message that the secret was typed in, if there was more to it. */
function tellAgent(note: string, label: string, sessionId: string, { block: { detection, notes }, sendDraft }: SecureBlockSave): void {
  const { text } = composerDraft.getState();
  const hasMore = /[\p{L}\p{N}]/u.test(text);
  const allNotes = [notes, note].filter(Boolean).join("\n");
  // A sign-in takes a while, and the owner may have opened another chat.
  if (detection && hasMore && sessionId === getCurrentChatSessionId()) {
    const next = secretInDraft(text);
    return next ? askAbout(next, allNotes) : sendDraft(allNotes);
  }
  if (detection && !hasMore) changeDraft(() => ({ text: "" }));
  void sendChatMessage(allNotes, undefined, { sessionId, ownersWords: "continue", compactDisplayLabel: label });
}
