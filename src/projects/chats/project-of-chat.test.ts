/*
 * Checks which project a chat falls to when its marks are missing, differ in case or fit several
 * projects, and that the list of one project's chats follows the same choice.
 */
import { expect, it } from "vitest";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { chatsOfProject, projectOfChat } from "./project-of-chat.ts";

/**
 * Both "Books" differ only by company, and "p1" comes before "p2" within Acme: the order decides
 * where only the company is known.
 */
const projects = [
  { id: "p1", name: "Web shop", companyName: "Acme", sessionIds: [] },
  { id: "p2", name: "Books", companyName: "Acme", sessionIds: ["linked"] },
  { id: "p3", name: "Studio", companyName: undefined, sessionIds: [] },
  { id: "p4", name: "Books", companyName: "Oak", sessionIds: [] },
];

it.each([
  [{ id: "a", projectId: "p2", companyName: "Acme" }, "p2"],
  [{ id: "linked" }, "p2"],
  [{ id: "a", projectName: "BOOKS" }, "p2"],
  [{ id: "a", projectName: "Books", companyName: "Oak" }, "p4"],
  [{ id: "a", companyName: "acme" }, "p1"],
  [{ id: "a", companyName: "studio" }, "p3"],
  [{ id: "a", projectName: "", companyName: "" }, undefined],
])("%j belongs to %s", (chat, projectId) => {
  expect(projectOfChat(chat, projects)?.id).toBe(projectId);
});

it("a project has no chats of its company's other projects", () => {
  const chats = [{ id: "shop", projectId: "p1" }, { id: "linked" }, { id: "old" }].map((chat) => ({ ...chat, companyName: "Acme" }) as ListedChat);
  // "old" has nothing but its company and falls to "p1", the first of Acme; "linked" is found in
  // the sessionIds of "p2" before the company counts.
  expect(["p1", "p2"].map((id) => chatsOfProject(id, projects, chats).map((chat) => chat.id))).toEqual([["shop", "old"], ["linked"]]);
});
