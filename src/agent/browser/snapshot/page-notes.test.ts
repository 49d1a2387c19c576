// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { storeIntentClassification } from "#conversation/intent/session-intent.ts";
import { makeClassification } from "#conversation/intent/task-intent.ts";
import { getTurnSessionId, setPinnedPrompt } from "#conversation/session/session-prompts.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { pageNotes } from "./page-notes.ts";

it.each([
  ["What does the error CK-104 mean?", true],
  ["npm run checkout stops with CK-104. Look the error up and fix it", false],
  ["Look up when they open, and note it in the project's notes", false],
])("%s: pauses the project: %s", async (prompt, isPaused) => {
  await projectHub.createNewProject({ name: "Tea" });
  const sessionId = getTurnSessionId();
  storeIntentClassification(sessionId, makeClassification({ kind: "web_read_only_lookup" } as never));
  setPinnedPrompt(sessionId, prompt);
  const notes = pageNotes(createDockedBrowserAgent());
  expect(notes.includes("is paused")).toBe(isPaused);
  expect(notes).not.toContain("Phase 1");
});

it("names what the owner only goes on with", () => {
  setPinnedPrompt(getTurnSessionId(), "Mend the price of the kettles");
  setPinnedPrompt(getTurnSessionId(), "go on");
  expect(pageNotes(createDockedBrowserAgent())).toContain('Current Task="Mend the price of the kettles go on"');
});
