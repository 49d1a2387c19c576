// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { followStops } from "./stop-elsewhere.ts";

it("silences a window that only reads out what it has done", async () => {
  const { silenceCount } = botVoiceEngine;
  const end = followStops();
  sendBroadcast("daravor_stop", { from: "other" });
  await vi.waitFor(() => expect(botVoiceEngine.silenceCount).toBe(silenceCount + 1));
  end();
});
