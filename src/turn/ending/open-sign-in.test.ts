/*
 * Checks when a chat counts as concerned with the sign-in page in front: each row lays one fact
 * over an otherwise blank turn, so that fact alone has to tip the result.
 */
import { expect, it } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { WritableAgent } from "#agent/browser/core/contract.ts";
import type { TurnRun } from "../turn-run.ts";
import { mayAskForSignIn } from "./open-sign-in.ts";

// Every word of a name must occur, in whatever order or distance: "Log me in" holds both words of
// the button "Log in", while "Which invoice is it?" matches neither "password", button nor field.
it.each<[string, Partial<TurnRun>, string, boolean]>([
  ["a chat that never went there", {}, "Which invoice is it?", false],
  ["one that has", { history: [{ id: "a", role: "assistant", content: "Fine.", timestamp: 0, executedActions: ['navigate "shop.test"'] }] }, "And now?", true],
  ["a turn that has", { hasBrowsed: true }, "With which ones?", true],
  ["one that the studio has signed in", { history: [{ id: "u", role: "user", content: "Signed in to shop.test", timestamp: 0 }] }, "And now?", true],
  ["one that asks for it", {}, "What is your password there?", true],
  ["one that asks for it as the page does", {}, "Wie lautet dein Kennwort?", true],
  ["one in which he wants it", { ownersWords: "Log me in" }, "With which ones?", true],
])("takes the answer to %s for a sign-in, or not", (_case, facts, told, mayAsk) => {
  // `mayAskForSignIn` reads the address from this shared agent, not from its arguments, so it must
  // be set before the call.
  (dockedBrowserAgent as WritableAgent).currentUrl = "https://shop.test/login";
  expect(mayAskForSignIn({ history: [], ownersWords: "", hasBrowsed: false, ...facts } as unknown as TurnRun, told, { waitsFor: "password", button: "Log in", field: "Kennwort *" })).toBe(mayAsk);
});
