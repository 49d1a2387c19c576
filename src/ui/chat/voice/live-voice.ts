import { changeDraft } from "#conversation/session/composer-draft.ts";
import { observable } from "#platform/state/observable.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { platformPersonaStore } from "#workbench/platforms/platform-persona.ts";
import { focusComposer } from "../composer/focus-composer.ts";
import { handleInterfaceCommand } from "../secure/interface-commands.ts";
import { holdsBackSecret } from "../secure/secure-block.ts";

/** Why the studio doesn't hear the owner, until he tries again; "" for no reason. */
export const voiceError = observable<string>("");

/** The owner holds the microphone button: what he says until he lets go is one message. */
export const isTalkHeld = observable<boolean>(false);

type SendText = (text: string) => void;

let currentSend: SendText = () => {};

/** Begins to listen, or ends that and silences the bot. */
export function toggleLiveVoice(send: SendText): void {
  voiceError.update("");
  if (!botVoiceEngine.isLiveSession) return listen(send);
  botVoiceEngine.stopSpeaking();
  botVoiceEngine.stopLiveVoiceSession();
}

/** All that he says until `finishLiveVoiceSession` is one message. False when the studio listens already. */
export function listenWhileHeld(send: SendText): boolean {
  if (botVoiceEngine.isLiveSession) return false;
  voiceError.update("");
  listen(send, true);
  return true;
}

/** A session that runs goes on with the microphone that the owner has just chosen. */
export function changeMicrophone(): void {
  if (!botVoiceEngine.isLiveSession) return;
  botVoiceEngine.stopLiveVoiceSession();
  listen(currentSend);
}

function listen(send: SendText, isPushToTalk = false): void {
  currentSend = send;
  isTalkHeld.update(isPushToTalk);
  void botVoiceEngine.startLiveVoiceSession({
    selectedMicId: loadSettings().selectedMicId || undefined,
    isPushToTalk,
    onLiveSentence: (text) => routeSpokenSentence(text, send),
    onError: voiceError.update,
  });
}

/** What the owner has said goes the way of what he types. */
function routeSpokenSentence(text: string, send: SendText): void {
  const sentence = text.trim();
  if (!sentence || handleInterfaceCommand(sentence)) return;
  const program = directPlatformRelay.getActiveDirectPlatform();
  // A coding program acts on each word: the owner reads it first, unless he wants it sent at once.
  const isForReview = program !== null && platformPersonaStore.getPersona(program.id).dictationSubmitMode === "paste_review";
  // About a secret he is asked in the text field.
  if (!isForReview && !holdsBackSecret(sentence)) return send(sentence);
  changeDraft((draft) => ({ text: `${draft.text.trim()} ${sentence}`.trim() }));
  focusComposer();
}
