// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it, vi } from "vitest";
import { updateSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { completeBotVoiceEngine } from "#voice/voice-parts.ts";
import { botManager } from "../manager/bot-manager.ts";
import { sayWhatWaits } from "./say-what-waits.ts";

it("says what has waited as it would have been heard at once", async () => {
  completeBotVoiceEngine();
  // Nothing is really spoken: the spy only records the sentences that the engine would queue.
  const enqueue = vi.spyOn(botVoiceEngine, "enqueueLiveSentence").mockReturnValue();
  // Taking the calls out empties the record, so each check sees only what came since the last one.
  const heard = () => enqueue.mock.calls.splice(0).map(([sentence]) => sentence);
  const [{ id } = { id: "" }] = botManager.getState().bots;
  const keep = (pendingSpokenText: string) => botManager.triggerBotAlert(id, "Done", { reason: "finished", pendingSpokenText });

  await keep("<vyra_speak>All is sold.</vyra_speak>\n\nThe list: many lines.");
  sayWhatWaits(id);
  expect(heard()).toEqual(["All is sold."]);
  // 200 times 30 characters makes 6,000 that wait, of which fewer than 400 may be heard.
  await keep("This sentence is one of many. ".repeat(200));
  sayWhatWaits(id);
  expect(heard().join(" ").length).toBeLessThan(400);

  // With autoSpeak off and no live session, sayWhatWaits takes the text out of the alert but
  // returns before it feeds the engine.
  await updateSettings((settings) => ({ ...settings, autoSpeak: false }));
  await keep("He wants silence.");
  sayWhatWaits(id);
  expect(heard()).toEqual([]);
});
