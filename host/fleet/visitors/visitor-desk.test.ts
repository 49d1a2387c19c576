/*
 * Tests the desk through real HTTP requests, with an in-memory database and a made-up window in
 * place of the studio. A question goes from fetch to the desk's route, from there to the window's
 * sendEvent, and the answer callback replies through the same operations that the studio uses.
 */
import { expect, it, onTestFinished } from "vitest";
import type { WebsiteChatOperations, WebsiteQuestion } from "#common/operations/website-chat-operations.ts";
import { serve } from "../../../tests/world/serve.ts";
import { openDatabase } from "../../data/database.ts";
import type { PageWindow } from "../../operations/operation-family.ts";
import { VisitorDesk } from "./visitor-desk.ts";

/** A desk whose studio answers "Yes." unless told otherwise. */
async function openDesk(answer: (question: WebsiteQuestion, studio: WebsiteChatOperations) => void = ({ id }, studio) => void studio.websiteChatAnswer({ id, reply: "Yes." })) {
  const desk = new VisitorDesk(openDatabase(":memory:").database);
  // Chosen by method alone, so the POST of ask reaches the chat route.
  const server = await serve(async (request, response) => desk.routes.find(({ methods }) => methods.includes(request.method ?? ""))?.handle(request, response));
  onTestFinished(() => server.close());
  let close = () => {};
  const window = {
    // Keeps the desk's listener, so that closeStudio can play the closing of the window.
    onClosed: (listener: () => void) => (close = listener),
    sendEvent: (_name: string, question: WebsiteQuestion) => answer(question, studio),
  } as unknown as PageWindow;
  const studio = desk.family(window) as WebsiteChatOperations;
  const ask = async (message: string, visitor = "203.0.113.7") => {
    const response = await fetch(`http://127.0.0.1:${server.port}/api/embed/chat`, {
      method: "POST", headers: { "cf-connecting-ip": visitor }, body: JSON.stringify({ botId: "tea", message, pageUrl: "https://tea.test/" }),
    });
    return ((await response.json()) as { reply: string }).reply;
  };
  return { studio, ask, closeStudio: () => close() };
}

it("answers only while the owner wants it, and keeps what was asked for him", async () => {
  const { studio, ask, closeStudio } = await openDesk(({ id, botId }, desk) => void desk.websiteChatAnswer({ id, reply: botId === "tea" ? "Yes." : "Who?" }));
  expect(await ask("Open?")).toContain("Nobody can answer");
  await studio.websiteChatServe({ isServing: true });
  expect(await ask(" Open? ")).toBe("Yes.");
  closeStudio();
  expect(await ask("Still open?")).toContain("Nobody can answer");
  // The two questions that nobody could answer are missing here, for they were turned away before
  // being stored. The kept one has lost its spaces.
  expect(await studio.websiteChatList()).toEqual([{ at: expect.any(Number), pageUrl: "https://tea.test/", question: "Open?", answer: "Yes." }]);
});

it("lets no visitor spend the owner's money without end", async () => {
  const { studio, ask } = await openDesk();
  await studio.websiteChatServe({ isServing: true });
  // One letter too many. It is refused before anything is stored, so it takes none of the 20
  // answers that follow.
  expect(await ask("a".repeat(1001))).toContain("fewer words");
  for (let number = 0; number < 20; number++) expect(await ask("Open?")).toBe("Yes.");
  expect(await ask("Open?")).toContain("all I can answer today");
  expect(await ask("Open?", "203.0.113.8")).toBe("Yes.");
  // One household has all of these.
  for (let number = 0; number < 20; number++) await ask("Open?", `2001:db8:1:2::${number}`);
  // Shares the first four groups, 2001:db8:1:2, with the 20 addresses above, and so counts as the
  // same visitor.
  expect(await ask("Open?", "2001:db8:1:2:3::9")).toContain("all I can answer today");
});

it("leaves nobody waiting when the studio closes", async () => {
  // The studio stops serving instead of answering, which must end the open question at once and
  // not after the long wait.
  const { studio, ask } = await openDesk((_question, asked) => void asked.websiteChatServe({ isServing: false }));
  await studio.websiteChatServe({ isServing: true });
  expect(await ask("Open?")).toContain("Nobody can answer");
});
