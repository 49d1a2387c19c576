// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { BridgeMessage, BridgeProgram, BridgeUpdate, SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import { setTaskAtWork, type TaskFacts } from "#conversation/limits/task-facts.ts";
import { parseSiteUrl } from "#knowledge/sites/site-address.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { createDockedBrowserAgent } from "../browser/core/docked-browser-agent.ts";
import { answerBridgeMessage, archivePendingBridgeFixes, directZerudoravozTask, onZerudoravozFixReady, openProjectInZerudoravoz, setRemoteBridgeUrl } from "./bridge-methods.ts";
import { programForTask, programNamed } from "./bridge-programs.ts";
import { startIdeBridge } from "./start-ide-bridge.ts";

/**
 * The empty projectPath stands for a program that hasn't told what it has open. Tests that need
 * one busy elsewhere spread this and set a folder of their own.
 */
const program: BridgeProgram = { id: "prog", platform: "cursor", label: "Cursor", addedAt: 1, lastSeenAt: 1, isConnected: true, projectPath: "" };
/**
 * takeBridgeUpdate passes over an activeProject whose syncedAt equals that of the info already
 * held, so a test that tells of this project again has to raise the number, as with 2 and 3 below.
 */
const synced: SyncedProjectInfo = { projectName: "Shop", projectPath: "/work/shop", syncedAt: 1, routes: [], keyFiles: [] };

/**
 * The digits of the id become the timestamp, so "br_31" gets 31 and a higher number is a newer
 * message. That fixes the order in joinMessages, which sorts by timestamp. The given fields are
 * spread last and win over the defaults.
 */
function message(id: string, fields: Partial<BridgeMessage> = {}): BridgeMessage {
  const timestamp = Number(id.replace(/\D/g, ""));
  return { id, timestamp, sender: "cursor", type: "chat", title: id, content: "", url: "", consoleErrors: [], status: "open", ...fields };
}

/**
 * What bridgeGetState answers. It is read at the time of the call, so a test sets it before
 * openStudio.
 */
let state: BridgeUpdate;
/**
 * The listener of the studio opened last. Calling it plays an update that the host pushes.
 */
let tell: (update: BridgeUpdate) => void;
let end = () => {};
const shell = {
  bridgeGetState: vi.fn(async () => state),
  onBridgeUpdate: vi.fn((listener: (update: BridgeUpdate) => void) => {
    // Each new studio overwrites this, so after a second openStudio updates reach the new agent
    // alone.
    tell = listener;
    return () => {};
  }),
  bridgePostMessage: vi.fn<ShellBridge["bridgePostMessage"] & {}>(async (posted) => [message("br_99", posted as Partial<BridgeMessage>)]),
  bridgePollRemote: vi.fn<ShellBridge["bridgePollRemote"] & {}>(async () => null),
};
const giveBack = vi.spyOn(projectHub, "completeCodingAgentTurnAndReclaimBaton");
const handOver = vi.spyOn(projectHub, "acquireTurnBatonForCodingAgent");
const takeBack = vi.spyOn(projectHub, "forceReclaimTurnBaton");

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  state = { messages: [], programs: [program] };
  setShellBridge(shell as Partial<ShellBridge> as ShellBridge);
});
// The watchers end while the fake clock still runs, since their intervals were made on it.
// clearAllMocks forgets the counted calls but leaves the shell's functions in place.
afterEach(() => {
  end();
  vi.clearAllMocks();
  vi.useRealTimers();
});

/** A window that opens, and what it takes up. */
async function openStudio() {
  // Ends the window opened before, so a second call within one test acts like a reload: a new
  // agent with an empty message list, facing whatever the host still holds.
  end();
  const agent = createDockedBrowserAgent();
  const taken: string[] = [];
  onZerudoravozFixReady(agent, ({ id }) => taken.push(id));
  end = startIdeBridge(agent);
  // Long enough for the state to load and the waiting requests to be taken up, yet below the 3500
  // ms of the remote poll, so no poll has run when a test goes on.
  await vi.advanceTimersByTimeAsync(2000);
  return { agent, taken };
}

// Of the five messages only br_1 and br_5 are requests to take up: br_4 has the studio as its
// sender, br_3 is no longer open and br_2 is a task directive. The list comes newest first, but
// they are taken oldest first.
it("takes up each request once and in order, also those from before it was opened", async () => {
  state.messages = [
    message("br_5", { type: "fix_ready" }), message("br_4", { sender: "daravor" }), message("br_3", { status: "verified" }),
    message("br_2", { type: "task_directive" }), message("br_1"),
  ];
  const first = await openStudio();
  // br_5 comes a second time, next to the new br_6, and must not be taken again.
  tell({ messages: [message("br_6"), message("br_5", { type: "fix_ready" })], programs: [] });
  await vi.advanceTimersByTimeAsync(0);
  expect(first.taken).toEqual(["br_1", "br_5", "br_6"]);
  expect(giveBack).toHaveBeenCalledOnce();
  // The update held only br_6 and br_5. The four older ones stay from what the agent knew, and
  // br_5 stands there once.
  expect(first.agent.bridgeMessages.map(({ id }) => id)).toEqual(["br_6", "br_5", "br_4", "br_3", "br_2", "br_1"]);

  // What was taken has to be remembered beyond the agent: the next window gets all the old
  // messages again and takes br_7 alone. The count of turns given back stays at one, for br_5.
  state.messages = [message("br_7"), ...first.agent.bridgeMessages];
  expect((await openStudio()).taken).toEqual(["br_7"]);
  expect(giveBack).toHaveBeenCalledOnce();
});

// Only the first call fails; after it the spy falls back to the real method. The listener hears of
// br_31 not at the failure but once a later try has succeeded, within the next ten seconds.
it("tries a request again that could not be taken up", async () => {
  vi.spyOn(console, "error").mockImplementationOnce(() => {});
  giveBack.mockRejectedValueOnce(new Error("The disk is full."));
  state.messages = [message("br_31", { type: "fix_ready" })];
  const { taken } = await openStudio();
  expect(taken).toEqual([]);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(taken).toEqual(["br_31"]);
});

// The studio has been open for 2000 ms, so the first advance reaches 5500 and passes the poll at
// 3500, and the second reaches 9000 and passes the one at 7000. Each resolved value below thus
// serves exactly one poll.
it("leaves alone what stood on another studio's bridge before the owner joined it", async () => {
  const { agent, taken } = await openStudio();
  setRemoteBridgeUrl(agent, " https://office.test ");
  shell.bridgePollRemote.mockResolvedValueOnce({ messages: [message("br_1", { type: "fix_ready" })] });
  await vi.advanceTimersByTimeAsync(3500);
  // The first answer after joining is only noted as taken. What comes with the second counts as
  // new.
  expect(taken).toEqual([]);
  shell.bridgePollRemote.mockResolvedValueOnce({ messages: [message("br_2", { type: "fix_ready" })] });
  await vi.advanceTimersByTimeAsync(3500);
  expect(taken).toEqual(["br_2"]);
  expect(giveBack).toHaveBeenCalledOnce();

  // The newest stands first, so this is br_2. It has to be the agent's own object, because
  // remoteOriginOf looks the origin up by object and a copy would seem to be a message of this
  // studio.
  const [request] = agent.bridgeMessages;
  // The owner leaves the other studio before he answers. The reply must still go to where the
  // request came from, not to the current address, which is now empty.
  setRemoteBridgeUrl(agent, "");
  if (request) await answerBridgeMessage(agent, request, { title: "Done" });
  expect(shell.bridgePostMessage).toHaveBeenLastCalledWith(expect.objectContaining({ inReplyToId: "br_2", remoteBridgeUrl: "https://office.test" }));
  shell.bridgePollRemote.mockClear();
  // Two poll intervals pass, and with an empty address neither asks.
  await vi.advanceTimersByTimeAsync(7000);
  expect(shell.bridgePollRemote).not.toHaveBeenCalled();
});

// br_3 lies in a folder within the shop and br_1 names no folder, so both count for the shop. br_2
// belongs to another project and stays open.
it("ends the waiting tests of one project alone", async () => {
  const delivery = (id: string, projectPath = "") => message(id, { type: "fix_ready", projectPath });
  state = { ...state, messages: [delivery("br_3", "/work/shop/web"), delivery("br_2", "/work/oak"), delivery("br_1")] };
  const { agent } = await openStudio();
  expect(await archivePendingBridgeFixes(agent, "/work/shop")).toBe(2);
  expect(agent.bridgeMessages.filter(({ status }) => status === "open")).toMatchObject([{ id: "br_2" }]);
});

it("hands the project over with the task, and takes it back when the task doesn't get through", async () => {
  const { agent } = await openStudio();
  await directZerudoravozTask(agent, "Cart", "Mend it");
  expect(shell.bridgePostMessage).toHaveBeenCalledWith(expect.objectContaining({ type: "task_directive", title: "Cart", content: "Mend it" }));
  expect(takeBack).not.toHaveBeenCalled();

  // The hand-over comes before the post, so a post that fails must be undone by taking the project
  // back, and the error still reaches the caller.
  shell.bridgePostMessage.mockRejectedValueOnce(new Error("The disk is full."));
  await expect(directZerudoravozTask(agent, "Cart", "Mend it")).rejects.toThrow("The disk is full.");
  expect(takeBack).toHaveBeenCalledOnce();

  handOver.mockClear();
  // An empty list is an answer too and replaces the known programs, whereas a missing one would
  // leave them. With none connected, the task is refused before anything is handed over.
  tell({ messages: [], programs: [] });
  await expect(directZerudoravozTask(agent, "Cart", "Mend it")).rejects.toThrow("No coding program is connected.");
  expect(handOver).not.toHaveBeenCalled();
});

// Claude Code has another project open and is out from the start. Cursor and Codex CLI haven't
// told what they have open, so both may get the bakery's tasks.
it("gives a task to the program that the owner names, else to the one that has answered last, and to no other that is there", async () => {
  const codex = { ...program, id: "prog_2", platform: "codex_cli", label: "Codex CLI" };
  const claude = { ...program, id: "prog_3", platform: "claude_code", label: "Claude Code", projectPath: "/work/oak" };
  await projectHub.upsertProjectFromIdentityLock({ projectName: "Bakery", projectPath: "/work/bakery" });
  state = { programs: [claude, program, codex], messages: [] };
  const { agent } = await openStudio();
  const receiver = () => shell.bridgePostMessage.mock.lastCall?.[0].targetPlatform;
  await directZerudoravozTask(agent, "Cart", "Mend it");
  // Two programs fit and neither has answered yet, so the task goes out without a named receiver.
  expect(receiver()).toBeUndefined();

  const answer = { type: "zerudoravoz_reply", projectPath: "/work/bakery" };
  // The answer of Claude Code is the newer one, 3 against 2, but it is about another folder. The
  // last answer for the bakery is that of Codex CLI, and it decides.
  tell({ messages: [message("br_3", { ...answer, sender: "claude_code", projectPath: "/work/oak" }), message("br_2", { ...answer, sender: "codex_cli" })], programs: state.programs });
  await directZerudoravozTask(agent, "Cart", "Mend it");
  expect([programForTask(agent).name, receiver()]).toEqual(["Codex CLI", "codex_cli"]);
  expect(programNamed(agent, "cursor")).toMatchObject({ name: "Cursor", targetPlatform: "cursor" });
  // Where no single program fits, programNamed gives back a sentence instead of a program. It
  // lists those that can be named, so Claude Code is missing from it.
  expect(programNamed(agent, "Claude Code")).toContain("only Cursor, Codex CLI");
  // "C" begins both names and so settles on neither.
  expect(programNamed(agent, "C")).toContain("any of Cursor, Codex CLI");
});

it("leaves the project to a program that is at what the owner wrote to it, until it answers or he takes it back", async () => {
  await projectHub.upsertProjectFromIdentityLock({ projectName: "Shop", projectPath: "/work/shop" });
  await openStudio();
  // Tells of the same words again with another status, lets the queued turns pass, and gives back
  // whether the studio is kept from writing to the project.
  const isAtWork = async (id: string, status: string, ...more: BridgeMessage[]) => {
    // The slash at the end is on purpose: the folder must still be found as /work/shop.
    const words = message(id, { type: "owners_words", sender: "user", targetPlatform: "cursor", projectPath: "/work/shop/", status });
    tell({ messages: [...more, words], programs: [program] });
    await vi.advanceTimersByTimeAsync(0);
    return projectHub.isVyraWriteBlockedByTurnBaton();
  };
  expect(await isAtWork("br_1", "open")).toBe(false);
  expect(await isAtWork("br_1", "taken")).toBe(true);
  expect(await isAtWork("br_1", "verified")).toBe(false);

  // New words are needed here, since each id gives the turn once. After the owner has taken it
  // back, br_2 is still "taken" but no longer moves the turn.
  expect(await isAtWork("br_2", "taken")).toBe(true);
  await projectHub.forceReclaimTurnBaton();
  expect(await isAtWork("br_2", "taken")).toBe(false);

  await isAtWork("br_3", "taken");
  giveBack.mockClear();
  // br_4 delivers in reply to br_3. The watch then leaves the turn alone, and it comes back
  // through the delivery, which is why giveBack is called once. With br_1, which was merely
  // answered, the watch ended the turn itself.
  expect(await isAtWork("br_3", "verified", message("br_4", { type: "fix_ready", inReplyToId: "br_3", projectPath: "/work/shop" }))).toBe(false);
  expect(giveBack).toHaveBeenCalledOnce();
});

it("lets a task wait for a program that the owner starts later, and times it only from then on", async () => {
  const { id = "" } = await projectHub.upsertProjectFromIdentityLock({ projectName: "Lamps", projectPath: "/work/lamps" }) ?? {};
  const { agent } = await openStudio();
  await projectHub.selectProject(id);
  await directZerudoravozTask(agent, "Cart", "Mend it");
  // The default id is the one that the mocked bridgePostMessage gives to each posted message, so
  // these updates are about the task directed above.
  const tellTask = (taskState: BridgeMessage["taskState"], messageId = "br_99") =>
    tell({ messages: [message(messageId, { sender: "daravor", type: "task_directive", projectPath: "/work/lamps", taskState })], programs: [program] });
  const tier = () => projectHub.findProject(id)?.workspaceState.telemetry.watchdogTier;
  // The tier changes only while this ticker runs. It is ended at the close of the test.
  const endTicking = projectHub.startAutopilotStopwatchTicker();
  tellTask("waiting");
  await vi.advanceTimersByTimeAsync(60 * 60_000);
  // After a reload, the host hasn't told of it yet.
  const begin = vi.spyOn(projectHub, "setTaskWaiting");
  state.messages = [...agent.bridgeMessages];
  await openStudio();
  expect(begin).not.toHaveBeenCalled();
  // A whole hour has passed on the clock, but the task was waiting and none of it counts.
  expect(tier()).toBe("ON_TRACK");
  tellTask("taken");
  // The next one waits while it is at the first.
  tellTask("waiting", "br_100");
  // Counted from "taken", 13 minutes are enough for the warning. The second task, which waits
  // meanwhile, must not stop the clock of the first.
  await vi.advanceTimersByTimeAsync(13 * 60_000);
  expect(tier()).toBe("SLOW_WARNING");
  endTicking();
});

it("names for each project who gets its tasks: the program that has it open, else the one that the owner writes code in", async () => {
  const { id } = await projectHub.upsertProjectFromIdentityLock({ projectName: "Teas", projectPath: "/work/teas" }) ?? { id: "" };
  const platform = () => projectHub.findProject(id)?.workspaceState.codingPlatform;
  await openStudio();
  expect(platform()).toBe("cursor");
  await updateSettings((settings) => ({ ...settings, preferredIde: "windsurf" }));
  // The new setting alone changes nothing while Cursor, with no folder told, still fits the
  // project. Only once it has other books open does the preferred program come in.
  tell({ messages: [], programs: [{ ...program, projectPath: "/work/books" }] });
  await vi.advanceTimersByTimeAsync(0);
  expect(platform()).toBe("windsurf");
});

it("lets no program decide that a project goes live by itself", async () => {
  const { agent } = await openStudio();
  tell({ messages: [], programs: [], activeProject: { ...synced, directorReleaseMode: "full_auto_to_live" } });
  // takeProject writes the release mode from the director's own record after spreading what the
  // program sent, so the program's value is overwritten.
  expect(agent.projectInfo).toMatchObject({ projectName: "Shop", directorReleaseMode: "review_before_live" });
});

it("knows a project's name and live site from the owner, the site also from the program, and keeps what is learned on a local server for it", async () => {
  await projectHub.upsertProjectFromIdentityLock({ projectName: "Cups", projectPath: "/work/cups", targetUrl: "https://cups.test" });
  // parseSiteUrl asks the hook that startIdeBridge registers, so each call shows which live site a
  // local address counts for at that moment.
  const domain = (address = "http://localhost:3000/till") => parseSiteUrl(address).domain;
  const { agent } = await openStudio();
  // No program has told anything yet; the address comes from the project's own record.
  expect(domain()).toBe("cups.test");
  // The program calls the folder "Shop" and names no site. The owner's name wins, and his address
  // fills the gap.
  tell({ messages: [], programs: [], activeProject: { ...synced, projectPath: "/work/cups" } });
  expect(agent.projectInfo).toMatchObject({ projectName: "Cups", targetUrl: "https://cups.test" });
  tell({ messages: [], programs: [], activeProject: { ...synced, syncedAt: 2, projectPath: "/work/cups", targetUrl: "http://localhost:3000", liveServerUrl: "https://www.cups.example" } });
  expect(domain()).toBe("cups.example");
  // A machine on the owner's network that is neither loopback nor the project's test server keeps
  // its own host.
  expect(domain("http://192.168.1.10:5000/photos")).toBe("192.168.1.10");
  const cups = projectHub.getActiveProject();
  await projectHub.upsertProjectFromIdentityLock({ projectName: "Pots", projectPath: "/work/pots" });
  // The pots are now at work and have no live site, so the local address isn't mapped.
  expect(domain()).toBe("localhost");
  // The owner has turned to the pots while the agent works on the cups.
  setTaskAtWork({ project: cups } as TaskFacts);
  expect(domain()).toBe("cups.example");
  // The task at work is shared by the whole module, so it would reach into the tests that follow.
  setTaskAtWork(null);
});

it("shows in each window that opens which app is public, also once another project is at work", async () => {
  state.appTunnel = { target: "http://localhost:3000", url: "https://three-words.test" };
  const { agent } = await openStudio();
  expect(agent).toMatchObject({ appTunnelActive: true, appTunnelUrl: "https://three-words.test" });
  const publicAddress = (targetUrl: string, syncedAt: number) => {
    tell({ messages: [], programs: [], activeProject: { ...synced, targetUrl, syncedAt } });
    return agent.projectInfo?.publicAppTunnelUrl;
  };
  // Origins are compared, not whole addresses, so the slash at the end doesn't matter. The other
  // port in the next line makes another origin.
  expect(publicAddress("http://localhost:3000/", 2)).toBe("https://three-words.test");
  expect(publicAddress("http://localhost:5173", 3)).toBeUndefined();
  // Hearing of the tunnel again works the address out anew, and must not pin it on a project whose
  // app is a different one.
  tell({ messages: [], programs: [], appTunnel: { ...state.appTunnel } });
  expect(agent.projectInfo?.publicAppTunnelUrl).toBeUndefined();
  // Null says that no app is public any more; an update without the field would leave the tunnel
  // as it was.
  tell({ messages: [], programs: [], appTunnel: null });
  expect(agent.appTunnelActive).toBe(false);
});

it("forgets servers and plans of a project that the owner leaves", async () => {
  const { agent } = await openStudio();
  tell({ messages: [], programs: [], activeProject: { ...synced, liveServerUrl: "https://shop.test", masterPlanExcerpt: "Sell tea" } });
  // The same folder written with a slash at the end is the same project, so what is known of its
  // servers stays.
  agent.setProjectIdentityLock({ projectName: "Shop", projectPath: "/work/shop/" });
  expect(agent.projectInfo?.liveServerUrl).toBe("https://shop.test");
  agent.setProjectIdentityLock({ projectName: "Books", projectPath: "/work/books" });
  // syncedAt is 0, so the first real sync of this project differs from it and is taken.
  const books = { projectName: "Books", projectPath: "/work/books", syncedAt: 0, routes: [], keyFiles: [] };
  expect(agent.projectInfo).toEqual(books);
  // A company without a folder is told apart by its name alone.
  agent.setProjectIdentityLock({ projectName: "Bakery", projectPath: "" });
  expect(agent).toMatchObject({ projectInfo: { ...books, projectName: "Bakery", projectPath: "" }, activeProjectPath: "" });
  agent.setProjectIdentityLock({});
  expect(agent.projectInfo).toBeNull();

  // In a chat without a project, his program is asked about what it has open.
  projectHub.setProjectAside();
  setShellBridge({ bridgeSyncProjectFromZerudoravoz: async () => ({ projectInfo: synced }) } as Partial<ShellBridge> as ShellBridge);
  agent.setProjectIdentityLock({});
  // The program's answer arrives after setProjectIdentityLock has returned. It is accepted because
  // no project is chosen any longer.
  await vi.waitFor(() => expect(agent.projectInfo?.projectName).toBe("Shop"));
});

it("stays with the project that the owner has gone on to when his editor opens the one before, unless he asks for that", async () => {
  const { agent } = await openStudio();
  await projectHub.upsertProjectFromIdentityLock({ projectName: "Jars", projectPath: "/work/jars" });
  setShellBridge({ bridgeOpenProject: async () => ({ ok: true, projectInfo: synced }) } as Partial<ShellBridge> as ShellBridge);
  // The editor answers with the shop while the jars are chosen, so its answer is dropped. Without
  // the option, the call counts as the owner's own wish and the shop is taken.
  await openProjectInZerudoravoz(agent, "/work/shop", { isAskedFor: false });
  expect(agent.projectInfo).toBeNull();
  await openProjectInZerudoravoz(agent, "/work/shop");
  expect(agent.projectInfo?.projectName).toBe("Shop");
});
