/*
 * Runs the cold archive against a fresh in-memory database for each test, the first time together
 * with the chat archive that shares its tables. The tests follow messages from their chat into the
 * archive, through pages, file names and searches, until the chat is removed. Expected ids rest on
 * the order in which messages were added.
 */
import { expect, test } from "vitest";
import { chatArchiveFamily } from "./chat-archive.ts";
import { coldArchiveFamily } from "./cold-archive.ts";
import { openDatabase } from "./database.ts";

/**
 * The timestamp comes from the id: "m3" was sent at 3 ms after the start of 1970, so no message
 * falls on a recent day unless a test says so.
 */
const message = (id: string, content: string, more = {}) => ({ id, role: "user", content, timestamp: Number(id.slice(1)), ...more });
const capsule = (missionId: string, goalSummary: string, archivedAt: number) => ({
  missionId, sessionId: "chat_1", goalSummary, domainScope: "", artifactPaths: [], keyFacts: [], finalSummarySnippet: "",
  messageCount: 1, archivedAt,
});

test("messages leave their chat for the archive, once, and go with the chat", async () => {
  const { database } = openDatabase(":memory:");
  const chats = chatArchiveFamily(database)();
  const cold = coldArchiveFamily(database)();
  const messages = Array.from({ length: 6 }, (_, index) => message(`m${index + 1}`, `Text ${index + 1}`));
  await chats.chatArchiveSaveSessions([{ id: "chat_1", createdAt: 1, messages }]);

  // The first four become cold, while m5 and m6 stay in the chat.
  const batch = { sessionId: "chat_1", messages: messages.slice(0, 4), capsules: [capsule("msn_1", "Count", 5)] };
  expect(await cold.chatColdAppend(batch)).toEqual({ appendedCount: 4, totalColdCount: 4 });
  // Messages are matched by chat and id, so a second append moves nothing twice.
  expect(await cold.chatColdAppend(batch)).toMatchObject({ totalColdCount: 4 });
  // A window that didn't know yet.
  await chats.chatArchiveSaveSessions([{ id: "chat_1", messages: [message("m1", "Text one")], removedMessageIds: ["m2", "m5"] }]);
  // m5 is removed, and m1 to m4 don't come back, though m1 was saved again.
  expect(await chats.chatArchiveLoadSessions()).toMatchObject([{ messages: [{ id: "m6" }] }]);
  // The offset counts from the newest message, but a page reads from old to new.
  const page = (offset: number) => cold.chatColdLoadPage({ sessionId: "chat_1", offset, limit: 3 });
  // m2 is still there: removing it from the chat doesn't reach a cold message.
  expect(await page(0)).toMatchObject({ messages: [{ id: "m2" }, { id: "m3" }, { id: "m4" }], hasMore: true, totalColdCount: 4 });
  // The late edit of m1 did reach its cold row.
  expect(await page(3)).toMatchObject({ messages: [{ id: "m1", content: "Text one" }], hasMore: false });

  await chats.chatArchiveSaveSessions([{ id: "chat_1", isRemoved: true }]);
  expect(await cold.chatColdSearch({ sessionId: "chat_1", query: "text" })).toEqual({ hits: [], capsules: [], totalColdCount: 0 });
});

test("a message is found by the name of a file that came with it", async () => {
  const cold = coldArchiveFamily(openDatabase(":memory:").database)();
  // Each file has the same extracted text, so only its name can make the difference.
  const withFile = (id: string, name: string) => message(id, "Read this", { attachments: [{ id, name, extractedText: "No pets." }] });
  const leases = ["m2", "m3", "m4", "m5"].map((id) => withFile(id, `Lease ${id}.pdf`));
  // m1 speaks of a lease and even looks like a list of attachments, but has no file.
  const messages = [message("m1", 'The lease. "attachments":[{'), ...leases, withFile("m6", "logo.png")];
  await cold.chatColdAppend({ sessionId: "chat_1", messages, capsules: [] });
  // Four files fit; the newest three messages come back, oldest first.
  expect(await cold.chatColdFindFiles({ sessionId: "chat_1", text: "What did the lease say about pets?" })).toEqual(leases.slice(1));
  expect(await cold.chatColdFindFiles({ sessionId: "chat_2", text: "lease" })).toEqual([]);
});

test("a search finds what was said in other words, of this chat and company, and nothing about excluded sites", async () => {
  const cold = coldArchiveFamily(openDatabase(":memory:").database)();
  await cold.chatColdAppend({
    sessionId: "chat_1",
    messages: [
      message("m1", "Our accountant Maria charges 85 dollars an hour."),
      message("m2", "The wifi at the shop is called Guest, the password is maple-42."),
      message("m3", "Export the clients from Jobber, with what each one cost.", { missionDomainScope: "jobber" }),
      message("m4", "The accountant of the other company costs 10 dollars.", { companyEntityId: "other" }),
      message("m5", "Short."),
    ],
    capsules: [capsule("msn_1", "Back up the invoices", 5), capsule("msn_2", "Find a bookkeeper", 6)],
  });
  await cold.chatColdAppend({ sessionId: "chat_2", messages: [message("m9", "The bookkeeper costs a lot.")], capsules: [] });
  const search = async (query: string, more = {}) => {
    const { hits } = await cold.chatColdSearch({ sessionId: "chat_1", companyEntityId: "own", query, ...more });
    return hits.map((hit) => hit.message.id);
  };
  // "Accountant" and "charges" answer for "bookkeeper" and "cost". m3 has the word "cost" too but
  // belongs to the excluded site, m4 to another company, and m9 to another chat.
  expect(await search("What does the bookkeeper cost us?", { excludedDomains: ["jobber"] })).toEqual(["m1"]);
  expect(await search("Jobber")).toEqual(["m3"]);
  expect(await search("log on to the internet")).toEqual(["m2"]);
  // Quotes, brackets and colons of the search language must count as plain text here, neither
  // failing the query nor widening it.
  expect(await search('"accountant") OR chat : ("')).toEqual(["m1"]);
  // A query with words that fit nothing doesn't fall back to the newest messages.
  expect(await search("zebra")).toEqual([]);
  const yesterday = { timestamp: Date.now() - 86_400_000 };
  await cold.chatColdAppend({ sessionId: "chat_1", messages: [message("m6", "The fence is going to be green.", yesterday)], capsules: [] });
  // m6 shares no telling word with the question; its day alone finds it.
  expect(await search("What did we decide yesterday?")).toEqual(["m6"]);
  const { capsules } = await cold.chatColdSearch({ sessionId: "chat_1", query: "accountant" });
  expect(capsules.map(({ missionId }) => missionId)).toEqual(["msn_2"]);
});
