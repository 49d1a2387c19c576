/*
 * Runs the stores for chats, chat search, archived messages and recall against databases in
 * memory, through the same operations that their callers use. Data is saved by several calls, then
 * read back whole, by list or by search, so the tests fix how saves merge, what a search finds and
 * in which order. One test damages rows with plain SQL behind the stores' back. Within a test the
 * steps build on each other: later expectations rest on all saves before them.
 */
import { expect, test } from "vitest";
import { chatArchiveFamily } from "./chat-archive.ts";
import { chatSearchFamily } from "./chat-search.ts";
import { coldArchiveFamily } from "./cold-archive.ts";
import { openDatabase } from "./database.ts";
import { recallFamily } from "./recall-store.ts";

test("windows change one chat without undoing each other's work", async () => {
  const chats = chatArchiveFamily(openDatabase(":memory:").database)();
  const save = chats.chatArchiveSaveSessions;
  // The title holds a NUL and half of a surrogate pair, which the save has to take without
  // failing.
  await save([{ id: "old", createdAt: 1, updatedAt: 1 }, { id: "chat", createdAt: 1, updatedAt: 2, title: "é\0\ud800", messages: [{ id: "b" }, { id: "c" }] }]);
  // A save adds to the stored messages instead of replacing them: b and c aren't sent, yet stay.
  // The order puts a, sent last, in front.
  await save([{ id: "chat", updatedAt: 3, messages: [{ id: "d", text: "from one window" }, { id: "a" }], messageOrder: ["a", "b", "c", "d"] }]);
  // Fields that aren't sent keep their value, so updatedAt remains 3.
  await save([{ id: "chat", title: "From another", botId: "b1", removedMessageIds: ["c"] }]);
  // Null takes a field away: the chat below has no botId. Message b is replaced and keeps its
  // place.
  await save([{ id: "chat", botId: null, messages: [{ id: "b", text: "changed" }] }]);
  // JSON has no form for a BigInt, so the second chat fails. That must undo the first one too:
  // "old" still has updatedAt 1 below.
  await expect(save([{ id: "old", updatedAt: 8 }, { id: "broken", createdAt: 9, self: 1n }])).rejects.toThrow();
  expect(await chats.chatArchiveLoadSessions()).toEqual([
    {
      id: "chat", createdAt: 1, updatedAt: 3, title: "From another",
      messages: [{ id: "a" }, { id: "b", text: "changed" }, { id: "d", text: "from one window" }],
    },
    { id: "old", createdAt: 1, updatedAt: 1, messages: [] },
  ]);

  await save([{ id: "chat", isRemoved: true }]);
  // A window that hasn't heard of the removal can't bring the chat back. The answer tells a
  // removed chat from one that was never stored.
  expect(await save([{ id: "chat", updatedAt: 4, messages: [{ id: "e" }] }, { id: "lost", updatedAt: 4 }])).toEqual({
    unknownChats: [{ id: "chat", isRemoved: true }, { id: "lost", isRemoved: false }],
  });
  expect((await chats.chatArchiveLoadSessions()).map(({ id }) => id)).toEqual(["old"]);
});

test("the list of chats leaves their messages where they are found", async () => {
  const { database } = openDatabase(":memory:");
  const [chats, search] = [chatArchiveFamily(database)(), chatSearchFamily(database)()];
  const say = (id: string, content: string, timestamp: number, more = {}) => ({ id, role: "user", content, timestamp, ...more });
  // The message t4_system_u has all the words of "green tea" and the latest time in its chat, yet
  // no search below expects it.
  await chats.chatArchiveSaveSessions([
    { id: "empty", createdAt: 5, updatedAt: 5, messages: [] },
    { id: "tea", createdAt: 1, updatedAt: 4, messages: [say("t1", "The user pays for GREEN tea", 1), say("t2", "tea that is green", 2), say("t3", "100% \"Über\" all", 3), say("t4_system_u", "Go on: green tea that the user pays for", 101)] },
    { id: "trip", createdAt: 1, updatedAt: 1, messages: [say("r0", "Мы были в кафе, y el café: ¡qué año!", 6), say("r1", "Green hills", 7, { planArtifacts: [{ planId: "plan_1" }], attachments: [{ name: "map.pdf" }, { name: "hut.png" }] })] },
  ]);
  // Newest first, by updatedAt. A chat without messages says so with an empty list; where the key
  // is missing, there are messages to load.
  expect(await chats.chatArchiveListSessions()).toEqual([
    { id: "empty", createdAt: 5, updatedAt: 5, messages: [] }, { id: "tea", createdAt: 1, updatedAt: 4 }, { id: "trip", createdAt: 1, updatedAt: 1 },
  ]);
  // An unknown id is left out and is no error.
  expect(await chats.chatArchiveLoadSessions(["trip", "gone"])).toMatchObject([{ id: "trip", messages: [{ id: "r0" }, { id: "r1" }] }]);
  // Nobody can make a chat anew without the messages that it had.
  expect(await chats.chatArchiveSaveSessions([{ id: "lost", createdAt: 1, title: "Lost", isClosed: true }])).toEqual({ unknownChats: [{ id: "lost", isRemoved: false }] });

  // Each chat gives one message at most. "green tea" picks t1, which has the words side by side,
  // over the newer t2; "tea green" stands nowhere like that, so the newer t2 wins. "user" doesn't
  // find the chat "trip", though its messages have that role. "100_" finds nothing, as the
  // underscore is no wildcard that would match "100%".
  for (const [query, found] of [
    ["green tea", ["t1"]], ["tea green", ["t2"]], ["GREEN", ["r1", "t2"]], ["über", ["t3"]], ['"über" 100%', ["t3"]], ["user", ["t1"]], ["hut.png hills", ["r1"]], ["100_", []], [" ", []],
    // A newer message has letters of it.
    ["año", ["r0"]], ["cafe", ["r0"]], ["КАФЕ", ["r0"]],
  ] as const) {
    const matches = await search.chatArchiveMatchChats({ query });
    // The query is compared along with the result so that a failure shows which one it was.
    expect([query, matches.map(({ messageId }) => messageId).sort()]).toEqual([query, found]);
  }
  // The line joins the text with the names of the attachments, which is why "hut.png hills"
  // matched above.
  expect(await search.chatArchiveMatchChats({ query: "green", chatIds: ["trip"] })).toEqual([{ chatId: "trip", messageId: "r1", line: "Green hills map.pdf hut.png" }]);
  const find = async (texts: string[], more = {}) =>
    (await search.chatArchiveFindMessages({ texts, from: 0, to: 100, limit: 9, ...more })).map(({ message }) => message.id);
  // One of the texts is enough, and the newest comes first: times 7, 2 and 1. The range ends at
  // 100, which leaves out t4_system_u at 101.
  expect(await find(["hills", "green", "tea"])).toEqual(["r1", "t2", "t1"]);
  // Without texts everything in the range counts, and both of its ends belong to it.
  expect(await find([], { from: 2, to: 3 })).toEqual(["t3", "t2"]);
  expect(await find(["green"], { limit: 1 })).toEqual(["r1"]);
  expect(await find(["gréen hills"])).toEqual(["r1"]);
  expect(await find(["cafe"])).toEqual(["r0"]);
  expect(await search.chatArchiveFindNaming('"planId":"plan_1"')).toEqual(["trip"]);

  // Archiving t1 takes it out of the live messages, but both searches must still find it. The
  // search by naming covers the archive only when its second argument is true.
  await coldArchiveFamily(database)().chatColdAppend({ sessionId: "tea", messages: [say("t1", "The user pays for GREEN tea", 1)], capsules: [] });
  expect(await search.chatArchiveMatchChats({ query: "pays" })).toMatchObject([{ chatId: "tea", messageId: "t1" }]);
  expect(await find(["pays"])).toEqual(["t1"]);
  expect([await search.chatArchiveFindNaming('"t1"'), await search.chatArchiveFindNaming('"t1"', true)]).toEqual([[], ["tea"]]);
});

test("what damage has made unreadable hides nothing else, and can be deleted", async () => {
  const { database } = openDatabase(":memory:");
  const chats = chatArchiveFamily(database)();
  const cold = coldArchiveFamily(database)();
  const message = (id: string) => ({ id, role: "user", content: id, timestamp: 1 });
  await chats.chatArchiveSaveSessions([{ id: "a", createdAt: 1, messages: [message("m1"), message("m2")] }, { id: "b", createdAt: 1, messages: [message("m3")] }]);
  await cold.chatColdAppend({ sessionId: "a", messages: [message("c1"), message("c2")], capsules: [] });
  // Live and archived messages share a table, so one update cuts the JSON of both m1 and c1. Chat
  // b loses its own record but not its message.
  database.exec(`UPDATE chat_messages SET message = '{"id":' WHERE message_id IN ('m1', 'c1'); UPDATE chats SET chat = '' WHERE id = 'b'`);
  // An array has to match in length as well, so this also proves that m1 is left out.
  expect(await chats.chatArchiveLoadSessions()).toMatchObject([
    { id: "a", messages: [{ id: "m2" }] }, { id: "b", messages: [{ id: "m3" }] },
  ]);
  expect(await cold.chatColdLoadPage({ sessionId: "a", offset: 0, limit: 5 })).toMatchObject({ messages: [{ id: "c2" }], hasMore: false });
  expect((await cold.chatColdSearch({ sessionId: "a", query: "c2" })).hits).toHaveLength(1);
  // Chat b takes a new title although its stored record can't be read.
  await chats.chatArchiveSaveSessions([{ id: "a", isRemoved: true }, { id: "b", title: "B" }]);
  expect(await chats.chatArchiveLoadSessions()).toMatchObject([{ id: "b", title: "B", messages: [{ id: "m3" }] }]);
});

test("recall finds by words, whatever the owner types", async () => {
  const recall = recallFamily(openDatabase(":memory:").database)();
  const save = (docId: string, title: string, body: string, scope = "notes") =>
    recall["recall:fts5-upsert"]({ docId, scope, title, body, metadataJson: `{"of":"${docId}"}` });
  const search = async (query: string) => (await recall["recall:fts5-search"]({ query, scopeFilter: "notes" })).hits;

  await save("cafe", "Opening hours", "The Café Zürich opens at nine; don't call before.");
  await save("invoice", "Invoice", "Send the invoice near the end of the month, or earlier.");
  await save("zurich", "Zürich", "A town.");
  await save("tokyo", "東京", "Пример текста");
  // The same word in another scope, which the searches in "notes" must not return.
  await save("lesson", "Fix", "Zürich", "local_verified_lessons");
  // The last word may be the start of a longer one: "приМ" finds "Пример", while "zur" before
  // "cafe" doesn't find "Zürich". OR works between words, but stray quotes, brackets and signs
  // must neither fail nor act as search syntax.
  for (const [query, found] of [
    ["zurich", ["zurich", "cafe"]],
    ["ZÜRICH open", ["cafe"]],
    ["zur cafe", []],
    ["town OR invoice", ["zurich", "invoice"]],
    ["end NEAR month", ["invoice"]],
    ["don't", ["cafe"]],
    ["\"invoice", ["invoice"]],
    ["body:invoice* ) OR (", []],
    ["東京", ["tokyo"]],
    ["приМ", ["tokyo"]],
    ["Zu\u0308rich nine", ["cafe"]],
    ["  ", []],
    ["* ^ - + \0 '", []],
    ["word ".repeat(20_000), []],
  ] as const) {
    const ids = (await search(query)).map(({ docId }) => docId);
    // Order doesn't count here, and the cut keeps the query of 20,000 words out of the failure
    // message.
    expect(ids.toSorted(), query.slice(0, 40)).toEqual([...found].toSorted());
  }
  // Here the order does count: the document titled with the word comes before the one that has it
  // in its body.
  expect((await search("zurich")).map(({ docId }) => docId)).toEqual(["zurich", "cafe"]);
  // Without a filter the search doesn't cover every scope: three documents have this word, and
  // only the lesson comes back.
  expect((await recall["recall:fts5-search"]({ query: "zurich" })).hits.map(({ docId }) => docId)).toEqual(["lesson"]);

  // Each word searched for stands behind a NUL or half a surrogate pair, so text cut off there
  // would not be found.
  await save("cut", "Output\0 of a tool", "\ude00東京 and an owl at the \0 end");
  expect(await search("tool owl end")).toHaveLength(1);

  await save("invoice", "Receipt", "Keep it.");
  await recall["recall:fts5-delete"]({ docId: "zurich" });
  // The second save has replaced the old text. The id and the metadata still say "invoice", but
  // neither is searched.
  expect(await search("invoice OR town")).toEqual([]);
  expect(await search("receipt")).toEqual([{
    docId: "invoice", scope: "notes", title: "Receipt", body: "Keep it.", snippet: "Keep it.", metadataJson: '{"of":"invoice"}',
  }]);
});
