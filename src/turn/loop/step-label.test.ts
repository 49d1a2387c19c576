import { expect, it } from "vitest";
import { noteTypedPassword } from "#common/vault/typed-passwords.ts";
import { stepLabel, stepNote } from "./step-label.ts";

it.each([
  { tool: "save_vault", siteName: "Mill", key: "stone-4711" },
  { tool: "vault_set", site: "Mill", text: "stone-4711", notes: "It is stone-4711" },
  { tool: "login", siteName: "Mill", password: "stone-4711" },
])("the note of a step keeps no secret: %j", (action) => {
  const note = stepNote(action);
  expect(note).toContain("Mill");
  expect(note).not.toContain("stone");
});

it("is called by nothing that says nothing", () => {
  expect([{ tool: "login", url: "N/A", siteName: "Mill" }, { tool: "click", target: "None" }].map((action) => stepLabel(action))).toEqual(['login "Mill"', 'click "None"']);
});

it("names each thing once, whatever the model has called it", () => {
  const action = { action: "click", element: "Dora", tool: "click", target: "Dora" };
  expect(stepNote(action)).toBe('{"tool":"click","target":"Dora"}');
});

it("doesn't repeat what was typed into a field for a password", () => {
  noteTypedPassword("hello-ana");
  expect(stepNote({ tool: "type", text: "hello-ana" }, "Password:")).toBe('{"tool":"type","text":"•••","target":"Password:"}');
});
