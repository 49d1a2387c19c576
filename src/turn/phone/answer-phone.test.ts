// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it, vi } from "vitest";
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { codeAskedAt } from "#agent/browser/sign-in/code-asked-at.ts";
import { getColdArchive } from "#conversation/memory/cold-archive.ts";
import { chatStore, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { chatOfDevice, nameChatFromHere } from "#devices/fleet/remote/chat-names.ts";
import { companyOnScreen } from "#plans/store/plan-company.ts";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { setDirectorStage } from "#projects/director/report/director-records.ts";
import { missionAnswerSchema, type PhoneDecision } from "#workbench/mission/phone/phone-mission.ts";
import { turnChecksTo } from "#workbench/studio/security/check-project.ts";
import { securityShield } from "#workbench/studio/security/security-shield.ts";
import { sendChatMessage } from "../send-chat-message.ts";
import { newSession } from "../sessions/new-session.ts";
import { answerPhone } from "./answer-phone.ts";

// Vitest lifts this above the imports, so the code under test gets the mock as well: a wish sent
// to the chat starts no real turn, and its arguments can be read. The stores and the agent are
// real, and what one test leaves in them is still there for the next.
vi.mock("../send-chat-message.ts");

/**
 * Parsing makes a test fail on an answer of the wrong shape. With the default empty stamp the
 * whole mission comes back; with the stamp of an earlier answer it is left out while nothing has
 * changed.
 */
const askMission = async (known = "") => missionAnswerSchema.parse(await answerPhone("mission", { known }));
const decide = (decision: PhoneDecision) => answerPhone("owners-decision", decision);

it("takes the owner's yes for the plan that he has read, once, and for no other version", async () => {
  const begun = vi.fn();
  // The spy stands for whatever carries out an approved plan: its count tells whether a yes has
  // really started one.
  onWindowEvent("daravor-execute-approved-plan", begun);
  const companyEntityId = companyOnScreen.getState();
  const save = (markdown: string) => upsertPlanArtifact({ planId: "move", sessionId: "chat", companyEntityId, markdown });
  await save("# Payroll\n\nMove the payroll.\n\n- [ ] Ask the accountant");
  const { mission, stamp } = await askMission();
  const [read] = mission?.plans ?? [];
  expect(read).toMatchObject({ planId: "move", title: "Payroll", version: 1 });
  expect((await askMission(stamp)).mission).toBeUndefined();

  // Saving other text under the same planId raises the version, so the plan below, still at 1, is
  // the one the owner read and no longer the one that waits. Both the yes and the reading are
  // refused for it.
  await save("# Payroll\n\nMove the payroll.\n\n- [ ] Ask the accountant\n- [ ] Sell the van");
  const plan = { planId: "move", companyEntityId, version: 1 };
  await expect(decide({ about: "plan", plan })).rejects.toThrow("has changed meanwhile");
  await expect(answerPhone("waiting-plan", plan)).rejects.toThrow("has changed meanwhile");
  // The old stamp brings a mission again now that the plan differs. Should the plan be missing,
  // the 0 fails the next check instead of slipping through.
  const newest = (await askMission(stamp)).mission?.plans[0]?.version ?? 0;
  expect(newest).toBeGreaterThan(1);
  expect(await answerPhone("waiting-plan", { ...plan, version: newest })).toMatchObject({ markdown: expect.stringContaining("Sell the van") });
  // Two refusals and one reading lie behind this line, and none of them may start the plan.
  expect(begun).not.toHaveBeenCalled();
  await decide({ about: "plan-change", plan: { ...plan, version: newest }, wish: "Keep the van" });
  expect(sendChatMessage).toHaveBeenCalledWith(expect.stringContaining("Keep the van"), undefined, expect.objectContaining({ hasTyped: true }));
  // It may ask him something in place of writing the next version.
  chatStore.appendMessages(getCurrentChatSessionId(), { id: "a", role: "assistant", content: "Which van?", timestamp: Date.now() });
  expect((await askMission()).mission?.plans[0]?.reply).toBe("Which van?");
  await decide({ about: "plan", plan: { ...plan, version: newest } });
  // The yes moves the plan from those that wait to the others, where its steps can still be
  // ticked.
  expect((await askMission()).mission).toMatchObject({ plans: [], otherPlans: [{ planId: "move" }] });
  // Position 0 is the first checkbox, "Ask the accountant". The tick leaves the version valid: the
  // next line reads the plan under the same number.
  await decide({ about: "plan-step", plan: { ...plan, version: newest }, position: 0 });
  expect(await answerPhone("waiting-plan", { ...plan, version: newest })).toMatchObject({ markdown: expect.stringContaining("- [x]") });
  // A second yes for the very same version fails for another reason than a stale one: the plan is
  // no longer waiting. The spy below has therefore been called once, by the first yes.
  await expect(decide({ about: "plan", plan: { ...plan, version: newest } })).rejects.toThrow("doesn't wait");
  expect(begun).toHaveBeenCalledOnce();
});

it("takes live the very files that the phone has shown, and once, and tells of them whichever project is open", async () => {
  const yes = { about: "release", note: "", receipt: "", isOwnersHand: true } as const;
  await expect(decide({ ...yes, releaseId: "" })).rejects.toThrow("has changed meanwhile");
  // The bridge's functions read this variable at each call, so setting it later is how the test
  // changes the project's files.
  let filesState = "1";
  // The run itself succeeds while one blocking check fails, which is what makes the release show
  // as blocked below.
  const report = { ok: true, checks: [{ id: "tsc", passed: false, blocking: true, severity: "fail" }] };
  const invoke = async (channel: string) => (channel === "ide:pre-deploy-launchpad-run" ? { ...report, filesState } : { ok: true, findings: [] });
  const made = await projectHub.createNewProject({ name: "Tea" });
  const tea = { projectName: "Tea", projectPath: made.ok ? made.project.path : "", syncedAt: 0, routes: [], keyFiles: [] };
  setShellBridge({ studioReadFilesState: async () => ({ ok: true, filesState }), invoke } as unknown as ShellBridge);
  Object.assign(agent, {
    projectInfo: tea,
    bridgePrograms: [{ id: "prog", platform: "cursor", label: "Cursor", addedAt: 1, lastSeenAt: 1, isConnected: true, projectPath: "" }],
  });
  setDirectorStage(agent.projectInfo, "awaiting_live_approval");
  // Points the security shield at another project beforehand, so that the check of Tea can be seen
  // further down to leave it there.
  turnChecksTo("/coffee");
  const askRelease = async () => (await askMission()).mission?.releases[0];

  const first = await askRelease();
  expect(first?.standing).toBe("It is being checked…");
  // The first question finds the check still under way, so this asks again until its result is in.
  // The id has to stay the same meanwhile, since the files haven't changed.
  await vi.waitFor(async () => expect(await askRelease()).toMatchObject({ id: first?.id, isBlocked: true }));
  expect(securityShield.isAt("/coffee")).toBe(true);
  // With Coffee open, the release must still be listed under Tea, with its id and its blocked
  // state.
  Object.assign(agent, { projectInfo: { ...tea, projectName: "Coffee", projectPath: "/coffee" } });
  expect(await askRelease()).toMatchObject({ id: first?.id, projectName: "Tea", isBlocked: true });
  Object.assign(agent, { projectInfo: tea });
  // Other files make another release: the id taken at state "1" is refused, and a new one has to
  // be asked for before anything can be approved.
  filesState = "2";
  await expect(decide({ ...yes, releaseId: first?.id ?? "" })).rejects.toThrow("has changed meanwhile");
  const releaseId = (await askRelease())?.id ?? "";
  await expect(decide({ ...yes, releaseId, isOwnersHand: false })).rejects.toThrow("your own tap");
  // Both orders set out before either is awaited, like a double tap. Results keep the order of the
  // calls, so the first goes through and the second is turned away while the first is on its way.
  const answers = await Promise.allSettled([decide({ ...yes, releaseId }), decide({ ...yes, releaseId })]);
  expect(answers).toMatchObject([{ status: "fulfilled" }, { reason: { message: "The order for it is on its way already." } }]);
  await expect(decide({ ...yes, releaseId })).rejects.toThrow("doesn't wait");
  expect(agent.bridgeMessages.filter(({ type }) => type === "deploy_to_live")).toHaveLength(1);
});

it("gives the phone a file that was saved before the last tasks, with which its message was archived", async () => {
  setShellBridge(null);
  const reply = { id: "r", role: "assistant" as const, content: "Here it is.", timestamp: 1, savedFiles: ["/home/ana/Downloads/May.pdf"] };
  await getColdArchive().append({ sessionId: "bills", messages: [reply], capsules: [] });
  // The chat holds no messages of its own, just a count of one archived, so the path of the file
  // has to come from the cold archive.
  chatStore.updateSessions((chats) => [...chats, { ...newSession({ id: "bills", title: "", botId: "", messages: [] }), coldMessageCount: 1 }]);
  // Answers whatever is fetched, so the refusal of June.pdf below can't come from a failed fetch.
  // The body "PDF" is "UERG" in base64.
  const fetched = vi.spyOn(globalThis, "fetch").mockImplementation(async () => new Response("PDF"));
  expect(await answerPhone("saved-file", { chatId: nameChatFromHere("bills"), name: "May.pdf" })).toMatchObject({ ok: true, dataUrl: expect.stringContaining("base64,UERG") });
  await expect(answerPhone("saved-file", { chatId: nameChatFromHere("bills"), name: "June.pdf" })).rejects.toThrow("isn't on your computer");
  fetched.mockRestore();
});

it("pictures the app that this phone shows, though a tablet shows another one", async () => {
  const [ash, fir] = await Promise.all(["Ash", "Fir"].map((name) => projectHub.createNewProject({ name })));
  if (!ash?.ok || !fir?.ok) throw new Error("No project was made.");
  // The server refuses to start, so no picture comes about and the request rejects. What counts is
  // the folder it was asked to start in.
  const qaManageDevServer = vi.fn(async ({ cwd = "" }: { cwd?: string | undefined }) => ({ ok: false, cwd, error: "It doesn't start" }));
  setShellBridge({ qaManageDevServer } as Partial<ShellBridge> as ShellBridge);
  // Asked one after the other, so that Fir is the project shown last when the picture of Ash is
  // requested.
  for (const { project } of [ash, fir]) await answerPhone("mission", { known: "", projectId: project.id });
  await expect(answerPhone("page-picture", { route: "/", releaseId: "", projectId: ash.project.id })).rejects.toThrow();
  expect(qaManageDevServer).toHaveBeenCalledWith(expect.objectContaining({ cwd: ash.project.path }));
});

it("keeps a sign-in that the owner gives on his phone in the vault here", async () => {
  const secret = { mode: "login", url: "https://wick.test/login", siteName: "Wick", envKey: "", username: "ana", secret: "Beeswax-1907" } as const;
  expect(await decide({ about: "secret", secret, isForNow: false, isNameless: false, chatId: "" })).toMatchObject({ ok: true, message: expect.stringContaining("Saved in the vault") });
  expect(agent.vaultEntries).toMatchObject([{ siteName: "Wick", username: "ana", hasPassword: true }]);

  // He needn't say whose it is where the vault knows one alone, and what he asks for another company is kept for that.
  await decide({ about: "secret", secret: { ...secret, username: "", secret: "Tallow-1908" }, isForNow: false, isNameless: false, chatId: "" });
  // The array has to match in length too: the sign-in without a username went into Ana's entry and
  // made no second one.
  expect(agent.vaultEntries).toMatchObject([{ siteName: "Wick", username: "ana" }]);
  const made = await projectHub.createNewProject({ name: "Post Oak" });
  // Made after Post Oak, so the company name checked below has to come from the project of the
  // chat, not from the newest one.
  await projectHub.createNewProject({ name: "Beeswax" });
  // The phone says just "oak"; here the chat is stored under the name that chatOfDevice makes of
  // device and chat.
  const chat = { id: chatOfDevice("phone", "oak"), title: "", botId: "", projectId: made.ok ? made.project.id : "", messages: [], createdAt: 1, updatedAt: 1, provider: "", model: "" };
  chatStore.updateSessions((sessions) => [...sessions, chat]);
  const forOak = { about: "secret", secret: { ...secret, url: "https://post.test/", siteName: "Post" }, isForNow: true, isNameless: false, chatId: "oak" } as const;
  await expect(decide({ ...forOak, secret: { ...forOak.secret, username: "" } })).rejects.toThrow("Who signs in there?");
  expect(await decide(forOak)).toMatchObject({ message: expect.stringContaining("Your task signs in"), note: expect.stringContaining("not finished yet") });
  expect(agent.vaultEntries.find(({ siteName }) => siteName === "Post")?.companyName).toBe("Post Oak");

  // The phone doesn't know which names of variables are taken.
  const keyOf = (url: string) => decide({ about: "secret", secret: { mode: "api_key", url, siteName: "", envKey: "API_SECRET_KEY", username: "", secret: `key-${url}` }, isForNow: false, isNameless: false, chatId: "oak" });
  // The array awaits its items in turn: the first key takes the name, and the second, for another
  // address, gets "_2".
  expect([await keyOf("https://wax.test"), await keyOf("https://wool.test")]).toMatchObject([{ envKey: "API_SECRET_KEY" }, { envKey: "API_SECRET_KEY_2" }]);
});

it("types a code into the page that has asked for it at his desk, whatever he has left in front there", async () => {
  const { id: codeTab } = agent.addTab({ url: "https://tea.test/code" });
  const { id: mailbox } = agent.addTab({ url: "https://mail.test/" });
  // Leaves the mailbox in front, so the code reaches the right page only if the tab is changed
  // before typing.
  await agent.switchTab(mailbox);
  chatStore.updateSessions((chats) => [...chats, { id: "desk", messages: [], updatedAt: 1 } as Partial<ListedChat> as ListedChat]);
  codeAskedAt.set("desk", "https://tea.test/code");
  const typedIn: string[] = [];
  // Records which tab is active at the moment of typing. The exact list below also proves that the
  // code was typed once.
  agent.injectEphemeral2FACode = async () => {
    typedIn.push(agent.activeTabId);
    return { ok: true, message: "" };
  };
  await decide({ about: "code", code: "482913", chatId: nameChatFromHere("desk") });
  expect(typedIn).toEqual([codeTab]);
});

it("shows on the phone what was begun from there, also while another chat stands on screen", async () => {
  const made = await projectHub.createNewProject({ name: "Tall Oak" });
  await projectHub.createNewProject({ name: "Candles" });
  const { id: projectId } = made.ok ? made.project : { id: "" };
  // Dated a second ahead, so that this chat counts as newer than those the earlier tests left in
  // the store. Its project, not Candles, which was made last, is the one to be shown.
  const chat = { id: chatOfDevice("phone", "chat"), title: "Website", botId: "", projectId, messages: [], createdAt: 1, updatedAt: Date.now() + 1000, provider: "", model: "" };
  chatStore.updateSessions((sessions) => [...sessions, chat]);
  expect((await askMission()).mission?.projectName).toContain("Tall Oak");
});
