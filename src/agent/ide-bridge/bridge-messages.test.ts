/*
 * Checks that `openQuestions` lists a program's question only until something newer is said
 * between the two about the same project.
 */
import { expect, it } from "vitest";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { openQuestions } from "./bridge-messages.ts";

const message = (id: string, more: Partial<BridgeMessage>) => ({ id, sender: "claude_code", type: "chat", title: id, content: "", ...more }) as BridgeMessage;

it("a question stands until it is answered, whatever another copy of the program says of another project", () => {
  const question = message("drop the table?", { projectPath: "/tea", choices: ["Yes", "No"] });
  // Newer messages go in front, because the first one that belongs to the talk decides.
  const open = (...newer: BridgeMessage[]) => openQuestions([...newer, question]).length;
  expect(open()).toBe(1);
  expect(open(message("done", { projectPath: "/oak" }))).toBe(1);
  expect(open(message("yes", { sender: "user", targetPlatform: "claude_code", projectPath: "/tea/shop" }))).toBe(0);
  // Without a folder, a message counts for whichever project was asked about.
  expect(open(message("going on", {}))).toBe(0);
});
