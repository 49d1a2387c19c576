// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { botCalledIn } from "#voice/listening/heard-words.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { completeBotVoiceEngine } from "#voice/voice-parts.ts";
import { botManager } from "../manager/bot-manager.ts";
import { startActiveBotVoiceBinding } from "./active-bot-binding.ts";

it("gives the floor and the voice to the bot that is chosen", async () => {
  const [first, second] = botManager.getState().bots;
  await botManager.selectBot(first?.id ?? "", undefined, true);
  completeBotVoiceEngine();
  const stop = startActiveBotVoiceBinding();
  const stopSpeaking = vi.spyOn(botVoiceEngine, "stopSpeaking");
  expect(botVoiceEngine.activeBotId).toBe(first?.id);

  await botManager.setBotConversationId(second?.id ?? "", "chat");
  expect(stopSpeaking).not.toHaveBeenCalled();
  await botManager.selectBot(second?.id ?? "");
  expect(botVoiceEngine.activeBotId).toBe(second?.id);
  expect(stopSpeaking).toHaveBeenCalledOnce();
  await botManager.selectBot(second?.id ?? "");
  expect(botVoiceEngine.activeBotId).toBe("main");

  // A platform has borrowed the engine: it is neither cut short nor goes on in another voice.
  botVoiceEngine.setActiveBotVoiceProfile({}, "platform:one");
  stopSpeaking.mockClear();
  await botManager.selectBot(first?.id ?? "");
  expect(stopSpeaking).not.toHaveBeenCalled();
  expect(botVoiceEngine.activeBotId).toBe("platform:one");
  stop();
});

it("turns to the bot that the owner talks with, where two are called alike", async () => {
  const ids = [];
  for (const name of ["Max (Tea)", "Max (Oak)"]) ids.push((await botManager.programOrUpgradeBot({ name })).id);
  const stop = startActiveBotVoiceBinding();
  const called = [];
  for (const id of ids) {
    await botManager.selectBot(id, undefined, true);
    called.push(botCalledIn("Hey Max, what's new?"));
  }
  expect(called).toEqual(ids);
  stop();
});
