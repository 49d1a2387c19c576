// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { botWorkspaceDatabase } from "#bots/database/bot-workspace-database.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { botRecordSchema } from "#bots/manager/bot-records.ts";
import { planArtifactSchema } from "#common/plans/plan-record.ts";
import { planArchive } from "#plans/store/archive/plan-archive.ts";
import { savedPlanOf } from "#plans/store/archive/saved-plan.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { archiveChatChanges, loadArchivedChats } from "#conversation/saving/session-storage.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage, ChatSession } from "#conversation/session/chat-types.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { forgetMemory, memoriesOfAll, storeMemory } from "../browser/core/agent-memories.ts";
import { bringBack, compareBackup, countRecords, makeLocalBackup, readLocalBackup } from "./local-backup.ts";

const clerk = botRecordSchema.parse({ id: "tea_clerk", name: "Tea Clerk", isSelfProgrammed: true, stateMarkdown: "Ana likes oolong." });
const prices = () => botWorkspaceDatabase.listRecords("default", "tea_clerk", "prices");
const price = (id: string, value: number) => botWorkspaceDatabase.upsertRecord("default", "tea_clerk", "prices", { id, price: value, doorPin: "4711" });

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});

test("a saved file brings back what is gone, and what was changed since only where the owner wants that", async () => {
  await botManager.bringBackBots([clerk]);
  await updateSettings((current) => ({ ...current, ownerName: "Ana", elevenlabsApiKey: "sk-voice", speechVerbosity: 3 }));
  price("oolong", 9);
  price("sencha", 7);
  const note = (title: string, content: string) => storeMemory({ title, content }, { companyEntityId: "", companyName: "" });
  note("Invoices", "Due after 14 days");
  note("Van", "Serviced in May");
  const revision = { version: 1, markdown: "- [ ] Rent a van", changeSummary: "", source: "agent", createdAt: 1, checklist: [], comments: [] };
  const plan = planArtifactSchema.parse({
    planId: "plan_office", sessionId: "", companyEntityId: companyOfProject(null), title: "New office", version: 1, status: "draft", riskTier: "low", requiresApproval: false, topBullets: [],
    totalSteps: 1, completedSteps: 0, canUndo: false, canRedo: false, createdAt: 1, updatedAt: 1, pinnedInvariants: [], revisions: [revision], undoneRevisions: [],
  });
  await planArchive.plansSave(savedPlanOf(plan, null));
  const text = JSON.stringify(await makeLocalBackup());
  for (const secret of ["sk-voice", "4711"]) expect(text).not.toContain(secret);

  botWorkspaceDatabase.deleteRecord("default", "tea_clerk", "prices", "oolong");
  price("sencha", 8);
  price("assam", 5);
  await botManager.deleteOwnBot("tea_clerk");
  memoriesOfAll().filter(({ title }) => title === "Invoices").forEach(forgetMemory);
  note("Van", "Sold");
  await planArchive.plansDelete(plan);
  await updateSettings((current) => ({ ...current, ownerName: undefined, speechVerbosity: 1 }));

  const backup = readLocalBackup(text) ?? expect.fail("The studio doesn't know its own file.");
  const { missing, other } = await compareBackup(backup);
  await bringBack(missing, backup);
  expect(botManager.getState().bots.find(({ id }) => id === "tea_clerk")).toMatchObject({ stateMarkdown: "Ana likes oolong." });
  expect(loadSettings()).toMatchObject({ ownerName: "Ana", speechVerbosity: 1, elevenlabsApiKey: "sk-voice" });
  expect(Object.fromEntries(prices().map((record) => [record["id"], record["price"]]))).toEqual({ oolong: 9, sencha: 8, assam: 5 });

  const facts = () => Object.fromEntries(memoriesOfAll().map(({ title, content }) => [title, content]));
  expect(facts()).toEqual({ Invoices: "Due after 14 days", Van: "Sold" });
  expect((await planArchive.plansGet(plan)).stored?.plan.revisions.at(-1)?.markdown).toContain("Rent a van");

  expect(countRecords(other)).toBe(1);
  await bringBack(other, backup);
  expect(Object.fromEntries(prices().map((record) => [record["id"], record["price"]]))).toEqual({ oolong: 9, sencha: 7, assam: 5 });
  expect(facts()).toEqual({ Invoices: "Due after 14 days", Van: "Serviced in May" });
  expect(prices().find(({ id }) => id === "sencha")).toMatchObject({ doorPin: "4711" });
  expect(loadSettings()).toMatchObject({ speechVerbosity: 3, elevenlabsApiKey: "sk-voice" });
  const { missing: stillMissing, other: stillOther } = await compareBackup(backup);
  expect([stillMissing, stillOther].map((part) => [part.bots, part.settings, countRecords(part), part.memories, part.plans])).toEqual([[[], {}, 0, [], []], [[], {}, 0, [], []]]);
});

test("chats come back beside those that are here, go on where they went on elsewhere, and deleted ones are told apart", async () => {
  const message = (id: string, content: string) => ({ id, role: "user" as const, content, timestamp: 1 });
  const chat = (id: string, ...messages: ReturnType<typeof message>[]): ChatSession =>
    ({ id, title: id, botId: "", createdAt: 1, updatedAt: messages.length, provider: "", model: "", messages });
  const taxes = chat("taxes", message("1", "Pay them"), message("2", "with --api-key sk-ant-abcdefghijklmnopqrstuv"));
  const photo = { id: "photo", name: "van.jpg", mimeType: "image/jpeg", kind: "image" as const, sizeBytes: 9e5, dataUrl: `data:image/jpeg;base64,${"a".repeat(900_000)}` };
  const van = chat("van", { ...message("3", "Sell it"), attachments: [photo] } as ChatMessage & ReturnType<typeof message>);
  expect((await archiveChatChanges([taxes, van], [])).saved).toHaveLength(2);
  const text = JSON.stringify(await makeLocalBackup());
  expect(text.length).toBeLessThan(100_000);
  expect(text).not.toContain("abcdefghijklmnop");

  await archiveChatChanges([{ id: "van", isRemoved: true }, { id: "taxes", updatedAt: 1, removedMessageIds: ["2"] }, chat("tea", message("4", "Oolong"))], []);
  const backup = readLocalBackup(text) ?? expect.fail("The studio doesn't know its own file.");
  const { missing } = await compareBackup(backup);
  expect(missing.chats.map(({ id, messages }) => [id, messages.map((one) => one.id)])).toEqual([["van", ["3"]], ["taxes", ["2"]]]);
  await bringBack(missing, backup);
  const messagesById = Object.fromEntries((await loadArchivedChats()).map(({ id, messages }) => [id, messages.map((one) => one.id)]));
  expect(messagesById).toEqual({ tea: ["4"], taxes: ["1", "2"], van: ["3"] });
  expect(chatStore.getState().sessions.map(({ id }) => id)).toContain("van");
  expect((await compareBackup(backup)).missing.chats).toEqual([]);
});

test("other files are refused, and files of earlier versions open", async () => {
  for (const text of ["", "{}", JSON.stringify({ bots: 3, settings: {}, exportedAt: "" })]) expect(readLocalBackup(text)).toBe(null);
  const earlier = readLocalBackup(JSON.stringify({ exportedAt: "2026-01-01", bots: [clerk, { ...clerk, id: "../../up" }], settings: {} }));
  expect(earlier?.bots.map(({ id }) => id)).toEqual(["tea_clerk"]);
});
