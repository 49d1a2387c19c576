// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { compactRequestHistory } from "../context/compact-request-history.ts";
import { recalledFiles } from "../context/recalled-memory.ts";
import { fitFiles } from "./fit-files.ts";
import { roomForFiles } from "./page-readings.ts";
import { withFilesAtHand } from "./files-at-hand.ts";

/**
 * The name doubles as the text, so "old.txt" takes up 7 characters of the room.
 */
const file = (name: string, extractedText = name) => ({ attachments: [{ id: name, name, mimeType: "text/plain", kind: "text" as const, sizeBytes: 1, extractedText }] });
/**
 * The id doubles as the content, so a prompt's id in the table below is also what the owner says.
 */
const message = (id: string, role: ChatMessage["role"], more: Partial<ChatMessage> = {}): ChatMessage => ({ id, role, content: id, timestamp: 0, ...more });
const [old, lease] = [message("old", "user", file("old.txt")), message("lease", "user", file("lease.txt"))];
const answer = message("answer", "assistant");
const talk = (length: number) => Array.from({ length }, (_, index) => message(`m${index}`, "assistant"));
const steps = [message("m_step_1_a", "assistant"), message("m_step_1_obs", "user")];

// Room is 1000 in each row. In the second, the newest file is free of it, old.txt leaves 993, and
// 1001 more don't fit. Age is counted back from the prompt: behind 8 replies the lease has age 9
// and moves to the prompt, while old.txt, no longer among the last files, stays out. Behind 20 it
// has age 21, one too many, unless the prompt names it.
it.each<[string, ChatMessage[], ChatMessage[], number, string[]]>([
  ["the files that a further question is about", [old, answer, lease, answer, message("and", "user")], [], 1, ["old", "lease"]],
  ["of earlier ones those that there is room for", [message("long", "user", file("long.txt", "x".repeat(1001))), answer, old, answer, lease], [], 1, ["old", "lease"]],
  ["a prompt's own files beside a page that was read first", [lease], steps, 2, ["lease"]],
  ["a short text to every step of its task", [old, answer, lease], steps, 3, ["lease"]],
  ["no long one once the model has replied", [message("long", "user", file("long.txt", "x".repeat(10_001)))], steps, 3, []],
  ["no earlier one then", [lease, answer, message("and", "user")], steps, 3, []],
  ["the last ones also when their message has left the request", [old, lease, ...talk(8), message("and", "user")], [], 1, ["and"]],
  ["none that he has long left behind", [lease, ...talk(20), message("and", "user")], [], 1, []],
  ["those that he names, however old", [lease, ...talk(20), message("What did the lease say?", "user")], [], 1, ["What did the lease say?"]],
])("sends %s", (_case, history, stepMessages, step, seen) => {
  // With step messages the model is first asked at step 2, so step 2 still gets all files and step
  // 3 just the prompt's short texts.
  const run = { sessionId: "chat", history, step, firstReplyStep: stepMessages.length > 0 ? 2 : 1 };
  const sent = withFilesAtHand(run, compactRequestHistory([...history, ...stepMessages], 1000), 1000);
  expect(sent.filter(({ attachments }) => attachments).map(({ id }) => id)).toEqual(seen);
});

it("sends one that he names though its message was archived", () => {
  // The lease is in neither the history nor the request, so it can come only from this store, and
  // it lands on the first message of the owner's.
  recalledFiles.set("chat", [lease]);
  const prompt = message("Does the lease allow pets?", "user");
  const sent = withFilesAtHand({ sessionId: "chat", history: [answer, prompt], step: 1, firstReplyStep: 1 }, [answer, prompt], 1000);
  expect(sent.at(-1)?.attachments).toEqual(lease.attachments);
  // The store is shared by session id, and the tests after this one use "chat" too.
  recalledFiles.forget("chat");
});

it("sends no more pictures than every model takes", () => {
  const photos = { attachments: Array.from({ length: 3 }, () => ({ id: "photo", name: "photo.png", mimeType: "image/png", kind: "image" as const, sizeBytes: 1 })) };
  const history = [message("before", "user", photos), answer, message("now", "user", photos)];
  // Room is ample, so the count decides: the newest three are taken, and three more would make 6
  // where 4 is the most.
  const sent = withFilesAtHand({ sessionId: "chat", history, step: 1, firstReplyStep: 1 }, compactRequestHistory(history, 1000), 24_000);
  expect(sent.map(({ attachments = [] }) => attachments.length)).toEqual([0, 0, 3]);
});

it("gives a small model of a long file the beginning, and the part that he asks about", () => {
  // About 33,000 characters, with the cat far beyond the first 2000 that are kept as the
  // beginning.
  const text = `THE LEASE. ${"The tenant pays. ".repeat(900)}Pets: one cat is allowed. ${"The landlord mends. ".repeat(900)}THE END`;
  const sent = fitFiles([message("m", "user", file("lease.txt", text)), answer], 4000, "May I keep a cat?");
  const [read = ""] = sent.flatMap(({ attachments = [] }) => attachments.map(({ extractedText }) => extractedText));
  // Two halves of 2000 make up the 4000; the notice between them comes on top.
  expect(read.length).toBeLessThan(4300);
  for (const part of ["THE LEASE.", "Parts of this file are left out", "one cat is allowed"]) expect(read).toContain(part);
  // What fits already is left as it is, so a second pass adds no second notice.
  expect(fitFiles(sent, 5000, "")).toEqual(sent);

  const roomIn = (model: string) => roomForFiles({ provider: "local", model });
  // With infinite room fitFiles never cuts anything.
  expect([roomIn("gemma4:e4b"), roomIn("qwen3-vl:30b-a3b-instruct"), roomForFiles({ provider: "claude", model: "" })]).toEqual([8192, 31_152, Infinity]);
});
