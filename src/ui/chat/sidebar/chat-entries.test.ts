/*
 * Checks how chats are grouped by age, thinned out and searched, with small made-up chats and a
 * fixed time.
 */
import { expect, it } from "vitest";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { findChats, groupByAge, withoutUnused } from "./chat-entries.ts";

/**
 * Half past midnight on 30 March, as months count from 0. In much of Europe the clocks went
 * forward the day before, so a day isn't always 24 hours here.
 */
const now = new Date(2026, 2, 30, 0, 30).getTime();
const hour = 3_600_000;

/**
 * The title is also the id, so the expected lists can name chats by it. `createdAt` is 1, so a
 * chat with the default `updatedAt` counts as written in.
 */
function chat(title: string, updatedAt = now, said = ""): ChatSession {
  const messages = [{ id: "m", role: "user" as const, content: said, timestamp: 1 }];
  return { id: title, title, botId: "", createdAt: 1, updatedAt, messages, provider: "", model: "", companyName: "Acme" };
}

it("groups by the owner's days, not by hours", () => {
  // "b" is only an hour old but falls before midnight. "c", 26 hours back, lies on the 28th and so
  // before yesterday began; "d" lies on the 21st, before the seven days that start on the 23rd.
  const chats = [chat("a", now), chat("b", now - hour), chat("c", now - 26 * hour), chat("d", now - 9 * 24 * hour), chat("e", 0)];
  expect(groupByAge(chats, now).map(({ heading, chats: [...group] }) => [heading, ...group.map(({ id }) => id)])).toEqual([
    ["Today", "a"],
    ["Yesterday", "b"],
    ["Last 7 days", "c"],
    ["Earlier", "d", "e"],
  ]);
});

it("leaves out what was only opened, and keeps what was written in also before its messages are there", () => {
  // No messages, but `updatedAt` is later than `createdAt`: it was written in. `opened` has equal
  // times, so only a name or being in use can keep it.
  const noted = { ...chat("Estimator"), messages: [] };
  const opened = { ...noted, id: "opened", updatedAt: noted.createdAt };
  const listed = [noted, opened, { ...opened, id: "named", isUntitled: false }, { ...opened, id: "on screen" }];
  expect(withoutUnused(listed, ["on screen"]).map(({ id }) => id)).toEqual(["Estimator", "named", "on screen"]);
});

it("finds chats by their title and by what was said", () => {
  const chats = [chat("Tea shop"), chat("Prices", now, "What does **tea** cost?"), chat(""), chat("Trip")];
  expect(findChats(chats, " TEA ").map(({ title, note }) => [title, note])).toEqual([
    ["Tea shop", "Acme"],
    ["Prices", "Match: “What does tea cost?”"],
  ]);
  // The chat with the empty title is found by the words that the list shows in its place.
  expect(findChats(chats, "untitled")).toHaveLength(1);
  // No message has all three words. The title supplies "prices", and the message is then searched
  // for "tea cost".
  expect(findChats(chats, "tea cost prices")).toMatchObject([{ title: "Prices", messageId: "m" }]);
  expect(findChats(chats, "tea milk")).toEqual([]);
  expect(findChats([chat("Müller"), chat("Menu", now, "José likes it")], "muller")).toMatchObject([{ title: "Müller" }]);
  expect(findChats([chat("Open", now, "| 2041 | **Harlow Estate** | $1,240.00 |")], "harlow")).toMatchObject([{ note: "Match: “2041 · Harlow Estate · $1,240.00”" }]);
  expect(findChats([chat("Menu", now, "José likes it")], "jose")).toMatchObject([{ note: "Match: “José likes it”" }]);
  const resumed = chat("Resumed");
  // The id has the ending of a hidden prompt, so its "tea" mustn't be found.
  expect(findChats([{ ...resumed, messages: [{ id: "m_system_u", role: "user", content: "tea", timestamp: 1 }] }], "tea")).toEqual([]);
});
