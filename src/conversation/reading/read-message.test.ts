import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { clausesOf } from "./clauses.ts";
import { readMessage } from "./read-message.ts";
import { isUnread } from "./unread-messages.ts";

const message = { chatId: "tea", atWork: "", asks: "" };

it.each([["all that he may have typed himself", 25, true], ["a pasted book in part, which leaves open what else he says", 100, undefined]])("shows a model %s", async (_case, sentences, isAnswered) => {
  const talk = "The green tea came late, and two of the cups were broken. ".repeat(sentences);
  const ownersWords = `${talk}Keep out of Jobber. Don't change anything. ${talk}`;
  // It says what it gets to see.
  const faithful = async ({ userPrompt }: { userPrompt: string }) => (userPrompt.includes("Don't change anything") ? '{"changesNothing":true,"leavesOut":["Jobber"]}' : "{}");
  const reading = await readMessage({ ...message, ownersWords }, faithful);
  expect([reading.changesNothing, reading.isAnswered]).toEqual([true, isAnswered]);
});

it("ends for who has stopped before, though the model goes on", async () => {
  await readMessage({ ...message, ownersWords: "Look" }, () => new Promise(() => {}), AbortSignal.abort());
  await expect.poll(() => isUnread("tea")).toBe(false);
});

it.each(["„", "“", "“a"])("finds the clauses in a line of %s quickly", (piece) => {
  expect(isQuick(() => clausesOf(piece.repeat(200_000 / piece.length)))).toBe(true);
});
