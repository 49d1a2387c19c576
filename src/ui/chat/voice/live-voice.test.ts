// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { changeDraft, composerDraft, takeDraft } from "#conversation/session/composer-draft.ts";
import { secureBlock } from "../secure/secure-block.ts";
import { routeSpokenSentence } from "./live-voice.ts";

const send = vi.fn<(text: string) => void>();

beforeEach(() => {
  takeDraft();
  send.mockClear();
});

it("sends what the owner says, but neither silence nor what is meant for the studio itself", () => {
  for (const said of ["  ", "Make the composer bigger.", " Run the checks. "]) routeSpokenSentence(said, send);
  expect(send.mock.calls).toEqual([["Run the checks."]]);
});

it("keeps a spoken secret back, beside what was typed, until he has said what becomes of it", () => {
  changeDraft(() => ({ text: "Note this: " }));
  routeSpokenSentence("My password is Tr0ub4dor&3", send);
  expect(send).not.toHaveBeenCalled();
  expect(composerDraft.getState().text).toBe("Note this: My password is Tr0ub4dor&3");
  expect(secureBlock.getState()).toMatchObject({ isHoldingBack: true });
});
