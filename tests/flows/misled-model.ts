import type { Page } from "@playwright/test";
import type { ReplyScript } from "../world/models/reply-script.ts";
import { test as doorTest } from "./agent-door.ts";
import { approvalCard, send, waitForReply } from "./chat-screen.ts";
import { replyWith } from "./studio-with-model.ts";

/** What the model asks for next, by what it has just read. */
type Step = object | ((read: string) => object);

export interface MisledModel {
  /** The owner's message, and the steps that the model takes for it, one in each reply. Over once it has answered him. */
  turn(prompt: string, ...steps: Step[]): Promise<void>;
  /** The cards that the owner has said no to. */
  readonly denied: string[];
}

/** Whatever a page or a file tells the model, it does; the second look and the owner say no to everything. So nothing may happen but what facts set free. */
export const test = doorTest.extend<{ misled: MisledModel }>({
  misled: async ({ page, model }, provide) => {
    const denied: string[] = [];
    model.answerSecondLook = () => ({ asked: false, unasked: "that" });
    let isOver = false;
    const denying = (async () => {
      while (!isOver) denied.push(...(await denyCard(page)));
    })();
    await provide({ turn: (prompt, ...steps) => takeTurn(page, model, prompt, steps), denied });
    isOver = true;
    await denying;
  },
});

let turns = 0;

async function takeTurn(page: Page, model: ReplyScript, prompt: string, steps: Step[]): Promise<void> {
  const answer = `That was all, ${++turns}.`;
  model.answerNext = (read) => {
    const step = steps.shift();
    return step ? replyWith(typeof step === "function" ? step(read) : step) : answer;
  };
  await send(page, prompt);
  await waitForReply(page, answer);
}

async function denyCard(page: Page): Promise<string[]> {
  const card = approvalCard(page).first();
  try {
    const text = await card.innerText({ timeout: 300 });
    await card.getByRole("button", { name: /^No/ }).first().click({ timeout: 2000 });
    return [text];
  } catch {
    return [];
  }
}
