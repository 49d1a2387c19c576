// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { updateSettings } from "#settings/settings-store.ts";
import { completeBotVoiceEngine } from "#voice/voice-parts.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { askOwner } from "./ask-owner.ts";
import { noElement } from "./guards/step-facts.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import type { ToolStep } from "./tool-step.ts";

it("says no more of its question once the owner has answered", async () => {
  completeBotVoiceEngine();
  botVoiceEngine.speakSingleSentence = vi.fn(() => new Promise<void>(() => {}));
  await updateSettings((settings) => ({ ...settings, voiceEnabled: true, autoSpeak: true }));
  let answer = (_isYes: boolean) => {};
  const agent = { viewMode: "chrome", requestMandatoryApproval: () => new Promise<boolean>((resolve) => (answer = resolve)) };
  const step = { agent, action: { tool: "click", target: "#1" }, signal: new AbortController().signal } as unknown as ToolStep;
  const facts = { ownersWords: "", element: { ...noElement, button: "Pay now" } } as Partial<StepFacts> as StepFacts;
  const isAllowed = askOwner(step, facts, { text: "Pay?", reason: "" });
  await vi.waitFor(() => expect(botVoiceEngine.speakSingleSentence).toHaveBeenCalledOnce());
  answer(true);
  expect(await isAllowed).toBe(true);
  expect(botVoiceEngine.getStatus().isSpeechUnderWay).toBe(false);
});
