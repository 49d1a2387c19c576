// @vitest-environment happy-dom
import { afterEach, expect, it } from "vitest";
import { projectForTask } from "#agent/ide-bridge/bridge-state.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { SectionWorktree } from "#common/operations/section-operations.ts";
import { getExecutionMode, setExecutionMode } from "#conversation/limits/execution-mode.ts";
import { setTaskAtWork } from "#conversation/limits/task-facts.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { patchActiveVisualCard, setActiveVisualCard } from "#workbench/card-context/card-context-store.ts";
import { startCardLockBinding } from "#workbench/card-context/card-lock-binding.ts";
import { leaveGoneFolder, projectAtWork, takePlace, takeTaskFacts } from "./take-task-facts.ts";

// The task at work and the execution mode live outside the tests. A task left in plan mode would
// otherwise still govern getExecutionMode in the next test.
afterEach(() => {
  setTaskAtWork(null);
  setExecutionMode("act");
});

it("holds a task to a stricter wish at once, and to a looser one from the next task on", () => {
  // Stopped again at the end, so that it doesn't go on following the cards that later tests set.
  const stop = startCardLockBinding();
  setActiveVisualCard({ cardId: "jobs", title: "Jobs", files: ["src/jobs.tsx"] });
  // No place is given, so the task takes what holds at this moment: the card "jobs", not yet
  // locked, and the mode "act".
  const task = takeTaskFacts({ sessionId: "here", ownersWords: "Look after the shop" });
  setTaskAtWork(task);
  // The stricter wish reaches the task although it has already begun. The return to "act" below is
  // for the next task and must leave this one in plan mode.
  setExecutionMode("plan");
  patchActiveVisualCard({ scopeLockEnabled: true });
  setExecutionMode("act");
  // What he turns to next doesn't concern it.
  setActiveVisualCard({ cardId: "bills", files: ["src/bills.tsx"] });
  // This loosens the lock of "bills" only. The lock of "jobs", switched on after the task began,
  // has to stay with the task, along with that card's files.
  patchActiveVisualCard({ scopeLockEnabled: false });
  expect(task).toMatchObject({ executionMode: "plan", card: { cardId: "jobs" }, cardLock: { cardTitle: "Jobs", allowedFiles: ["src/jobs.tsx"] } });
  expect(getExecutionMode()).toBe("plan");

  // Without a task at work, the owner's own last choice counts again: "act", and the card "bills",
  // whose lock is off.
  setTaskAtWork(null);
  expect([getExecutionMode(), takePlace().cardLock]).toEqual(["act", null]);
  stop();
});

it("holds a prompt that waited to the plan mode and the local model that it was sent with", async () => {
  const choose = (activeProvider: "local" | "openai") => updateSettings((settings) => ({ ...settings, activeProvider }));
  await choose("local");
  setExecutionMode("plan");
  // The place holds the model and mode of this moment, so the two choices that follow can't alter
  // it.
  const place = takePlace();
  await choose("openai");
  setExecutionMode("act");
  const started = { sessionId: "here", ownersWords: "Cancel my subscription" };
  // A waiting prompt keeps only the local provider and plan mode from its place. Had it been sent
  // with "openai" in "act", the model and mode chosen by the time it starts would count instead.
  expect(takeTaskFacts({ ...started, place })).toMatchObject({ executionMode: "plan", model: { provider: "local" } });
  // Without a place, both are read now.
  expect(takeTaskFacts(started)).toMatchObject({ executionMode: "act", model: { provider: "openai" } });
});

it("leaves the part of the app out of what he asks in a chat of no project", async () => {
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Shop", projectName: "Shop", projectPath: "/shop" });
  setActiveVisualCard({ cardId: "cart", files: ["src/Cart.tsx"], scopeLockEnabled: true });
  // A function, because the facts are taken anew at each call: the same card must come and go with
  // the active project.
  const cardOf = () => takeTaskFacts({ sessionId: "here", ownersWords: "What is the weather like?" }).card?.cardId;
  expect(cardOf()).toBe("cart");
  // The card itself isn't cleared here. It is only left out while no project is active, which is
  // why it is back once the project is selected again.
  projectHub.setProjectAside();
  expect(cardOf()).toBeUndefined();
  await projectHub.selectProject(projectHub.getState().projects[0]?.id ?? "");
  expect(cardOf()).toBe("cart");
});

it("works in the folder of the part of the app that the owner has sent it for, also when he turns to another", async () => {
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Shop", projectName: "Shop", projectPath: "/shop" });
  // A card with a folder of its own makes the task's project a copy with that path, while the
  // hub's record keeps "/shop".
  setActiveVisualCard({ cardId: "cart", activeWorktreePath: "/trees/cart" });
  const task = takeTaskFacts({ sessionId: "here", ownersWords: "Bigger" });
  setTaskAtWork(task);
  setActiveVisualCard({ cardId: "bills", activeWorktreePath: "/trees/bills" });
  // projectAtWork finds the hub's record with "/shop" and lays the task's path over it, so it
  // gives "/trees/cart" even though "bills" is now at hand. projectForTask has to give the folder
  // that the project is known by.
  expect([task.project?.path, projectAtWork()?.path, projectForTask({ projectInfo: null })?.path]).toEqual(["/trees/cart", "/trees/cart", "/shop"]);
});

// Each row has what the shell lists for the folder, and the path that the task should work in
// afterwards. A folder that isn't listed counts as removed.
it.each([
  ["there", { status: "active" }, "/trees/cart"],
  ["merged", { status: "merged" }, "/shop"],
  ["removed", null, "/shop"],
])("works in the part's own folder only while that is in use: %s", async (_case, found, path) => {
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Shop", projectName: "Shop", projectPath: "/shop" });
  setActiveVisualCard({ cardId: "cart", activeWorktreePath: "/trees/cart" });
  const task = takeTaskFacts({ sessionId: "here", ownersWords: "Bigger" });
  // The answer has to be "ok" even for an empty list: after a failed one, leaveGoneFolder leaves
  // the task as it is.
  setShellBridge({ listSectionWorktrees: async () => ({ ok: true, worktrees: (found ? [{ path: "/trees/cart", ...found }] : []) as SectionWorktree[] }) } as Partial<ShellBridge> as ShellBridge);
  // This changes the task itself and returns nothing, so the same object is looked at below.
  await leaveGoneFolder(task);
  // Taken away before the expectation, so that a failing case doesn't leave this bridge to the
  // next.
  setShellBridge(null);
  // The card's folder is null once it was left. Reading that as "/shop" lets one path stand for
  // both: "merged" gives "/shop" twice, "there" gives "/trees/cart" twice.
  expect([task.project?.path, task.card?.activeWorktreePath ?? "/shop"]).toEqual([path, path]);
});

it("keeps folder and lock of an app's part from the tasks of another project that has one of the same name", async () => {
  // Both are made at once, so nothing below relies on which of them ends up active: selectProject
  // settles it before each task is taken.
  const [shop, bank] = await Promise.all(["shop", "bank"].map((name) =>
    projectHub.upsertProjectFromIdentityLock({ companyName: name, projectName: name, projectPath: `/${name}` })));
  const chat = { title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" };
  chatStore.updateSessions(() => [{ ...chat, id: "shop", projectId: shop?.id }, { ...chat, id: "bank", projectId: bank?.id }]);
  const stop = startCardLockBinding();
  chatStore.setActiveSession("shop");
  setActiveVisualCard({ cardId: "home", activeWorktreePath: "/trees/home", scopeLockEnabled: false });
  // Taken while the shop's chat is active, so the place carries the shop's id beside the card.
  const place = takePlace();
  // takeTaskFacts keeps the card only if the active project has the id in the place.
  await projectHub.selectProject(shop?.id ?? "");
  const task = takeTaskFacts({ sessionId: "shop", ownersWords: "Bigger", place });
  setTaskAtWork(task);

  chatStore.setActiveSession("bank");
  // The same card id as the shop's, but locked: this lock must not reach the task that is still at
  // work on the shop's "home".
  setActiveVisualCard({ cardId: "home", files: ["src/Bank.tsx"], scopeLockEnabled: true });
  // takePlace() goes by the project on screen, now the bank, and takePlace(shop) by the one named,
  // so the two cards called "home" have to be kept apart.
  expect([task.project?.path, task.cardLock, takePlace().card?.files, takePlace(shop).card?.activeWorktreePath]).toEqual(["/trees/home", null, ["src/Bank.tsx"], "/trees/home"]);
  // What waited in a chat that has gone on to the other project.
  await projectHub.selectProject(bank?.id ?? "");
  // The place has the shop's id and the bank is active, so the card and its folder are dropped and
  // the bank's own path is used.
  expect(takeTaskFacts({ sessionId: "shop", ownersWords: "Bigger", place })).toMatchObject({ project: { path: "/bank" }, card: null });
  stop();
});

it("goes on with the studio's own bot where that of the chat was deleted, and keeps nothing of it with another of his", async () => {
  const make = (name: string) => botManager.programOrUpgradeBot({ name });
  // Made one after the other, so that Gardener, the last, is the active bot.
  const [max, gardener] = [await make("Max"), await make("Gardener")];
  chatStore.updateSessions(() => [{ id: "his", title: "", botId: max.id, createdAt: 0, updatedAt: 0, messages: [], provider: "local", model: "" }]);
  const botId = () => takeTaskFacts({ sessionId: "his", ownersWords: "Note down my size" }).botId;
  expect(botManager.getActiveBot()).toBe(gardener);
  const deleted = await botManager.deleteOwnBot(max.id);
  // The active bot is only asked where botOfChat finds none. So botOfChat itself has to give the
  // studio's bot here, or Gardener would get a task from another bot's chat.
  expect(botId()).toBe("vyra_cofounder");
  // Brought back under the same id, so the chat, which still names it, finds it again.
  await deleted?.restore();
  expect(botId()).toBe(max.id);
});
