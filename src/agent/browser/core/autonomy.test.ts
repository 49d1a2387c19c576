// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { setTaskAtWork } from "#conversation/limits/task-facts.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { auditReceipts } from "#platform/audit/audit-receipts.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { currentTask } from "../../task/take-task-facts.ts";
import { createDockedBrowserAgent } from "./docked-browser-agent.ts";

// Time stands still until a test moves it, so a lease of an hour can run out at once. With `void`
// the hook returns nothing, as Vitest would take a returned function for a cleanup.
beforeEach(() => void vi.useFakeTimers());
// Two tests replace `currentSettings.getState`; without the restore, their settings would leak
// into the tests after them.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it("acts freely only for as long as the owner allowed, then as the settings say", () => {
  // The spy still calls the real `getState` while the argument is being built, so this copies the
  // real settings and changes only the gear.
  vi.spyOn(currentSettings, "getState").mockReturnValue({ ...currentSettings.getState(), autonomyGear: "guarded" });
  const agent = createDockedBrowserAgent();
  agent.applySettings(currentSettings.getState());
  expect(agent.getState()).toMatchObject({ autonomyGear: "guarded", safeMode: true, fullAutoLease: null });

  agent.setAutonomyGear("full_auto_secure", { allowedOrigins: ["https://www.tea.example/orders"], ttlMs: 120_000 });
  // Another setting changes while the lease runs. The gear in these settings is still "guarded",
  // and taking it over must not end the lease.
  agent.applySettings({ ...currentSettings.getState(), browserLaunchMode: "smart_auto" });
  expect(agent.getState()).toMatchObject({ autonomyGear: "full_auto_secure", safeMode: false, fullAutoLease: { allowedOrigins: ["tea.example"] } });
  // No chat was chosen before the grant. The first one asked about is expected to get the lease
  // and the next to stay in safe mode, so the order of these two checks matters.
  expect(agent.isSafeModeInForce("first chat")).toBe(false);
  expect(agent.isSafeModeInForce("another chat")).toBe(true);
  chatStore.setActiveSession("first chat");
  expect(auditReceipts.getState().at(-1)).toMatchObject({
    action: "grant_full_auto_secure_lease", target: "tea.example", metadataSummary: "Full-Auto Secure granted for 2m on [tea.example]",
  });

  // One millisecond more than the 120,000 that were granted.
  vi.advanceTimersByTime(120_001);
  expect(agent.getState()).toMatchObject({ autonomyGear: "guarded", safeMode: true, fullAutoLease: null });
});

it("keeps a chat free for its whole time, also when another was free for a shorter one", () => {
  const agent = createDockedBrowserAgent();
  const free = (chat: string, minutes: number) => {
    chatStore.setActiveSession(chat);
    agent.setAutonomyGear("full_auto_secure", { allowedOrigins: [`${chat}.example`], ttlMs: minutes * 60_000 });
  };
  free("long", 60);
  free("short", 15);
  // At 15 minutes and 2 ms the lease of "short", the chat on screen, is over, while "long" has
  // almost 45 minutes left. The next step brings the clock to 60 minutes and 2 ms, past the end of
  // both.
  vi.advanceTimersByTime(15 * 60_000 + 2);
  expect(agent.getState().fullAutoLease).toBeNull();
  expect(agent.getActiveFullAutoLease("long")).not.toBeNull();
  vi.advanceTimersByTime(45 * 60_000);
  expect(agent.autonomyGear).toBe("autonomous_standard");
});

it("takes back in any chat what the owner has allowed in another", () => {
  const agent = createDockedBrowserAgent();
  chatStore.setActiveSession("tea");
  agent.setAutonomyGear("full_auto_secure", { allowedOrigins: ["tea.example"] });
  chatStore.setActiveSession("lamps");
  // Choosing a lower gear in "lamps" has to end the lease of "tea" too. The new grant after it
  // must not bring that one back.
  agent.setAutonomyGear("guarded");
  agent.setAutonomyGear("full_auto_secure", { allowedOrigins: ["lamps.example"] });
  expect([agent.getActiveFullAutoLease("lamps")?.allowedOrigins, agent.getActiveFullAutoLease("tea")]).toEqual([["lamps.example"], null]);
});

it("keeps one note under a title for each company, and shows those of the company at work and of none", () => {
  const agent = createDockedBrowserAgent();
  agent.saveMemory({ title: "Prices", content: " 5 a cup ", category: "shop" });
  // Titles are compared without case and outer spaces, so this replaces the first note. It names
  // no category, and "shop" is kept from the old one.
  agent.saveMemory({ title: "prices ", content: "6 a cup" });
  expect(agent.saveMemory({ title: "Prices", content: "9 a lamp", companyEntityId: "lamp_shop", companyName: "Lamp Shop" })).toHaveLength(2);
  expect(agent.getState().memories).toMatchObject([{ title: "prices", content: "6 a cup", category: "shop" }]);
  // The project's name alone has to lead to the company "lamp_shop", under which the note of 9 a
  // lamp was saved.
  agent.projectInfo = { projectName: "Lamp Shop", projectPath: "/work/lamp-shop" } as typeof agent.projectInfo;
  // The next note gets a later time than the others, which makes the expected order, newest first,
  // certain.
  vi.advanceTimersByTime(1);
  agent.saveMemory({ title: "Prices", content: "8 a lamp" });
  agent.emit();
  expect(agent.getState().memories.map(({ content }) => content)).toEqual(["8 a lamp", "6 a cup"]);
  vi.advanceTimersByTime(1);
  expect(agent.saveMemory({ title: "Birthday", content: "May 3" }, { isPersonal: true })[0]).toMatchObject({ title: "Birthday", companyEntityId: "" });
  // Both numbers are masked to the same title. They must still count as two notes, or the second
  // card would overwrite the first.
  for (const number of ["4111 1111 1111 1111", "5500 0000 0000 0004"]) agent.saveMemory({ title: `Card ${number}`, content: "For tea" });
  expect(agent.memories.filter(({ title }) => title === "Card [REDACTED_CARD_1]")).toHaveLength(2);
  const { memories } = agent.getState();
  agent.emit();
  // `toBe` asks for the same array, not an equal one: an `emit` that changes no note must not
  // build a new list.
  expect(agent.getState().memories).toBe(memories);
});

it("sees regulated data as soon as the owner or a tab says so", () => {
  const agent = createDockedBrowserAgent();
  expect(agent.getState().isRegulatedTaxPayrollMode).toBe(false);
  const settings = { ...currentSettings.getState(), regulatedCompanies: [agent.getState().activeCompanyEntityId] };
  const setting = vi.spyOn(currentSettings, "getState").mockReturnValue(settings);
  agent.applySettings(settings);
  expect(agent.getState()).toMatchObject({ isRegulatedTaxPayrollMode: true, regulatedModeReasons: [expect.stringContaining("explicitly enabled")] });
  // With the real settings back, the owner's choice no longer counts, so the single reason
  // expected next can come only from the tab.
  setting.mockRestore();
  agent.addTab({ url: "https://app.gusto.com/payroll" });
  expect(agent.getState().regulatedModeReasons).toEqual(["Live regulated financial/payroll/tax tab open (https://app.gusto.com/payroll)"]);
  // The number in the prompt adds a second reason to that of the open tab.
  expect(agent.evaluateCurrentRegulatedState({ rawPromptText: "My SSN is 078051121" }).reasons).toHaveLength(2);
  agent.addTab({ url: "https://shop.test/" });
  // The payroll tab stays open but now belongs to another company, so it no longer counts for the
  // active one.
  agent.tabs = agent.tabs.map((tab) => ({ ...tab, companyEntityId: "another" }));
  agent.emit();
  expect(agent.getState().isRegulatedTaxPayrollMode).toBe(false);
});

it("sets a chat free for its own company, also while a task of another one runs", async () => {
  const agent = createDockedBrowserAgent();
  const open = (projectName: string) => projectHub.upsertProjectFromIdentityLock({ projectName, projectPath: `/work/${projectName}` });
  await open("Oak House");
  await open("Tea Shop");
  setTaskAtWork({ ...currentTask(), sessionId: "tea" });
  chatStore.updateSessions(() => [{ id: "oak", title: "", projectName: "Oak House", messages: [], createdAt: 1, updatedAt: 1 } as unknown as ChatSession]);
  chatStore.setActiveSession("oak");
  // Tea Shop was opened last and its task is at work, but the chat on screen belongs to Oak House.
  // The lease must take its company from that chat, or it wouldn't be found once Oak House is
  // active again.
  agent.setAutonomyGear("full_auto_secure", { allowedOrigins: ["oak.example"] });
  setTaskAtWork(null);
  await open("Oak House");
  expect(agent.getActiveFullAutoLease("oak")?.allowedOrigins).toEqual(["oak.example"]);
});
