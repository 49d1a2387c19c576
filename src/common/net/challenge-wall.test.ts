/*
 * Gives checkChallengeWallPause signs of a page and checks whether the agent pauses and whether a
 * sign-in gate is a cause.
 */
import { expect, it } from "vitest";
import { checkChallengeWallPause } from "./challenge-wall.ts";

// The tea row runs past 900 characters, and a human check in the text counts only below 600, so an
// article that mentions one doesn't pause.
it.each([
  [{ title: "Just a moment..." }, true, false],
  [{ title: "Just a moment with Ana" }, false, false],
  [{ title: "Nur einen Moment…" }, true, false],
  [{ title: "Sign in", hasEmbeddedTurnstile: true }, true, true],
  [{ url: "https://shop.test/users/login?x=1", hasEmbeddedTurnstile: true }, true, true],
  [{ url: "https://shop.test/settings", title: "Settings", hasEmbeddedTurnstile: true }, false, false],
  [{ bodyText: "shop.test\nChecking if the site connection is secure" }, true, false],
  [{ bodyText: "shop.test\nVerify you are human by completing the action below." }, true, false],
  [{ bodyText: "shop.test\nBestätigen Sie, dass Sie ein Mensch sind." }, true, false],
  [{ bodyText: `Verify you are human. ${"All about tea. ".repeat(60)}` }, false, false],
  [{ isFullPageChallenge: true }, true, false],
])("%j pauses the agent: %s", (change, shouldPause, isEmbeddedTurnstileLoginGate) => {
  // Blank signs match nothing, so the verdict rests on what the row sets.
  const signs = { url: "", title: "", bodyText: "", isFullPageChallenge: false, hasEmbeddedTurnstile: false, ...change };
  expect(checkChallengeWallPause(signs)).toMatchObject({ shouldPause, isEmbeddedTurnstileLoginGate });
});
