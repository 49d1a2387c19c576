// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { updateSettings } from "#settings/settings-store.ts";
import { completeBotVoiceEngine } from "#voice/voice-parts.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { askOwner } from "./ask-owner.ts";
import { noElement } from "./guards/step-facts.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import type { ToolStep } from "./tool-step.ts";

// In the first case the question is being spoken when the answer comes and has to be stopped. In
// the second the owner is talking, so speech is still held back and must not begin afterwards.
it.each(["as it is said", "while he talks, before it begins"])("says no more of its question once the owner has answered: %s", async (moment) => {
  completeBotVoiceEngine();
  let isTalking = moment !== "as it is said";
  botVoiceEngine.isOwnerTalking = vi.fn(() => isTalking);
  // Never resolves, so the sentence counts as still being said until something stops it.
  botVoiceEngine.speakSingleSentence = vi.fn(() => new Promise<void>(() => {}));
  await updateSettings((settings) => ({ ...settings, voiceEnabled: true, autoSpeak: true }));
  // Replaced by the promise's `resolve` as soon as `askOwner` requests the approval, which lets
  // the test choose the moment of the answer.
  let answer = (_isYes: boolean) => {};
  const agent = { requestMandatoryApproval: () => new Promise<boolean>((resolve) => (answer = resolve)) };
  const step = { agent, task: { sessionId: "here", ownersWords: "" }, action: { tool: "click", target: "#1" }, signal: new AbortController().signal } as unknown as ToolStep;
  const facts = { ownersWords: "", element: { ...noElement, button: "Send" } } as Partial<StepFacts> as StepFacts;
  const isAllowed = askOwner(step, facts, { text: "Send?", reason: "" });
  await vi.waitFor(() => expect(isTalking ? botVoiceEngine.isOwnerTalking : botVoiceEngine.speakSingleSentence).toHaveBeenCalled());
  answer(true);
  expect(await isAllowed).toBe(true);
  // What is spoken comes from the card's headline, not from the question's text "Send?".
  if (!isTalking) expect(vi.mocked(botVoiceEngine.speakSingleSentence).mock.calls[0]?.[0]).toBe("Press “Send”?");
  // Now nothing holds the question back any longer, so one that had outlived the answer would be
  // spoken and counted below.
  isTalking = false;
  await vi.waitFor(() => expect(botVoiceEngine.getStatus().isSpeechUnderWay).toBe(false));
  expect(botVoiceEngine.speakSingleSentence).toHaveBeenCalledTimes(moment === "as it is said" ? 1 : 0);
});
