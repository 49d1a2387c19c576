// @vitest-environment happy-dom
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { changeDraft, composerDraft, takeDraft } from "#conversation/session/composer-draft.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { completeBotVoiceEngine } from "#voice/voice-parts.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { platformPersonaStore } from "#workbench/platforms/platform-persona.ts";
import { secureBlock } from "../secure/secure-block.ts";
import { toggleLiveVoice } from "./live-voice.ts";

const send = vi.fn<(text: string) => void>();
let say = (_text: string) => {};

beforeEach(() => {
  takeDraft();
  send.mockClear();
  completeBotVoiceEngine();
  vi.spyOn(botVoiceEngine, "startLiveVoiceSession").mockImplementation(async ({ onLiveSentence }) => void (say = onLiveSentence));
  toggleLiveVoice(send);
});

it("sends what the owner says, but neither silence nor what is meant for the studio itself", () => {
  for (const said of ["  ", "Make the composer bigger.", " Run the checks. "]) say(said);
  expect(send.mock.calls).toEqual([["Run the checks."]]);
});

it("keeps a spoken secret back, beside what was typed, until he has said what becomes of it", () => {
  changeDraft(() => ({ text: "Note this: " }));
  say("My password is Tr0ub4dor&3");
  expect(send).not.toHaveBeenCalled();
  expect(composerDraft.getState().text).toBe("Note this: My password is Tr0ub4dor&3");
  expect(secureBlock.getState()).toMatchObject({ isHoldingBack: true });
});

it("leaves what is meant for a coding program in the text field, unless the owner wants it sent at once", () => {
  directPlatformRelay.focusPlatform({ id: "editor", name: "Editor", shortName: "Editor" });
  onTestFinished(directPlatformRelay.clearDirectPlatform);
  // Stored before there was a choice.
  platformPersonaStore.updatePersona("editor", { speechMode: "full_reply" });
  say("Add a button.");
  say("Make it blue.");
  expect(send).not.toHaveBeenCalled();
  expect(composerDraft.getState().text).toBe("Add a button. Make it blue.");

  takeDraft();
  platformPersonaStore.updatePersona("editor", { dictationSubmitMode: "auto_send" });
  say("Make it red.");
  say("My password is Tr0ub4dor&3");
  expect(send.mock.calls).toEqual([["Make it red."]]);
  expect(composerDraft.getState().text).toBe("My password is Tr0ub4dor&3");
});
