import { expect, it } from "vitest";
import { stepNote } from "./step-label.ts";

it.each([
  { tool: "save_vault", siteName: "Mill", key: "stone-4711" },
  { tool: "vault_set", site: "Mill", text: "stone-4711", notes: "It is stone-4711" },
  { tool: "login", siteName: "Mill", password: "stone-4711" },
])("the note of a step keeps no secret: %j", (action) => {
  const note = stepNote(action);
  expect(note).toContain("Mill");
  expect(note).not.toContain("stone");
});
