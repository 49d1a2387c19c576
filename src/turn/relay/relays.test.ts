// @vitest-environment happy-dom
import { afterAll, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { takePlace } from "#agent/task/take-task-facts.ts";
import type { WritableAgent } from "#agent/browser/core/contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { BridgeMessage, BridgeUpdate } from "#common/operations/bridge-operations.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { getExecutionMode } from "#conversation/limits/execution-mode.ts";
import { getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { takeDraft } from "#conversation/session/composer-draft.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { isOtherWindowReplying } from "#conversation/session/chats-at-work.ts";
import type { ChatMessage, ChatSession } from "#conversation/session/chat-types.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import type { FleetState } from "#devices/fleet/fleet-types.ts";
import { streamChatCompletion } from "#models/clients/stream-chat-completion.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { completeBotVoiceEngine } from "#voice/voice-parts.ts";
import { directPlatformRelay, type RelayResult } from "#workbench/platforms/direct-platform-relay.ts";
import { platformVoiceAnnouncer } from "#workbench/platforms/platform-voice-announcer.ts";
import { runChatTurn } from "../run-chat-turn.ts";
import type { RoutedMessage } from "../routed-message.ts";
import { routeUnifiedChatIntent } from "../routing/intent-router.ts";
import type { SendChatOptions } from "../send-chat-options.ts";
import { followChatProject } from "../sessions/follow-chat-project.ts";
import { leaveTurn, takeTurn } from "../turn-slot.ts";
import { TurnRun } from "../turn-run.ts";
import { haltChat } from "../stop/halt-chat.ts";
import { stopPlatform } from "../stop/stop-all-activity.ts";
import { turnState } from "../turn-state.ts";
import { endTurnsOfDeletedChats } from "../sessions/manage-chats.ts";
import { answerProgram } from "./answer-program.ts";
import { answerRouteQuestion, retryDirectSend } from "./answer-route-question.ts";
import { resumeRemoteWork } from "./follow-remote-work.ts";
import { remoteWork } from "./remote-work.ts";
import { runRemotePrompt } from "./remote-prompt.ts";
import { runCrossProjectStep } from "./cross-project-step.ts";
import { runDirectorStep } from "./director-step.ts";
import { takeBackRouteQuestion } from "./route-question.ts";
import { runOnRemoteDevice } from "./remote-device-step.ts";
import { runUnifiedChatStep } from "./unified-chat-step.ts";
import "../take-prompt.ts";

// Vitest lifts both mocks above the imports, so the steps under test get the mocked modules as
// well. What a mocked function returns is set in the tests or in a beforeEach.
vi.mock("#models/clients/stream-chat-completion.ts");
vi.mock("../routing/intent-router.ts");

// Runs before the spies are set, so that nothing it puts on the engine can replace them.
completeBotVoiceEngine();
const speak = vi.spyOn(botVoiceEngine, "speak");
// The spy is in place before its argument is worked out. The inner getStatus() therefore goes
// through the spy to the real method, and its result is copied once with isLiveSession switched
// on. Clearing the mocks before each test drops recorded calls but keeps this status, so speech is
// possible throughout.
vi.spyOn(botVoiceEngine, "getStatus").mockReturnValue({ ...botVoiceEngine.getStatus(), isLiveSession: true });

const attachments = [{ id: "f", name: "plan.txt", extractedText: "The cart" }] as ChatAttachment[];
/**
 * An empty projectId spreads as "" and adds no key at all, so a chat without a project has no
 * projectId rather than an empty one.
 */
const chat = (id: string, messages: ChatMessage[] = [], projectId = ""): ChatSession =>
  ({ id, title: "", botId: "", createdAt: 0, updatedAt: 0, messages, provider: "", model: "", ...(projectId && { projectId }) });
/**
 * The session is a copy of "here" as it stands at the moment of the call: whatever a test wants
 * the step to see in the chat has to be appended first. It carries no projectId, so where a test
 * gives "here" a project, that is found only in the chat store. Tests that need another chat,
 * other owner's words or no attachment spread over the result.
 */
const message = (text: string, options: SendChatOptions = {}): RoutedMessage =>
  ({ text, ownersWords: text, attachments, session: chat("here", [...messagesIn("here")]), options, place: takePlace() });
/**
 * A chat that doesn't exist gives an empty list too, so an expected [] says that nothing was
 * written, not that the chat is there.
 */
const messagesIn = (sessionId: string) => findSession(sessionId)?.messages ?? [];

// Resets the chats, the active chat and three fields of the turn state. Mocks lose their recorded
// calls but keep what they return, and nothing here empties the project hub or frees the busy
// chat. Queued tasks therefore carry over from test to test, and a test that marks a chat as busy
// has to undo that itself.
beforeEach(() => {
  vi.clearAllMocks();
  chatStore.updateSessions(() => [chat("here")]);
  chatStore.setActiveSession("here");
  turnState.patch({ routeClarification: null, directSendRetry: null, platformProgress: null });
});

describe("a prompt for another company", () => {
  let teaId: string;

  // Acme goes in last, and tests that add Coffee Bar to work with it put Acme in again after it.
  // The company that a prompt names is then not simply the latest one the hub was given.
  beforeEach(async () => {
    teaId = (await projectHub.upsertProjectFromIdentityLock({ companyName: "Tea Shop" }))?.id ?? "";
    await projectHub.upsertProjectFromIdentityLock({ companyName: "Acme" });
    // With no answer from a model as the default, a test that sets none sees what happens without
    // one. It also replaces an implementation that an earlier test has left on the mock.
    vi.mocked(streamChatCompletion).mockResolvedValue({ ok: false, text: "", isAborted: false });
  });
  // Gives a list rather than the first match, so that a second chat for the same company would
  // show up.
  const teaChat = () => chatStore.getState().sessions.filter(({ projectId }) => projectId === teaId);

  it("waits in that company's queue where he names that", async () => {
    const receipt = await runCrossProjectStep(message("Tea Shop queue: order new cups", { suppressDesktopSpeaker: true }));
    const [target] = teaChat();
    expect(target?.messages).toMatchObject([
      { role: "user", content: "order new cups", companyName: "Tea Shop", attachments },
      { role: "assistant", content: expect.stringContaining('- **Queued Task**: "order new cups"') },
    ]);
    // toMatchObject compares the length of arrays as well: the chat he writes in gets the receipt
    // alone, while the prompt itself and its attachment go to the target chat. The receipt holds
    // the id of that chat, both as a field and in its text.
    expect(messagesIn("here")).toMatchObject([{ content: receipt, isRoutedReceipt: true, routedToSessionId: target?.id }]);
    expect(receipt).toContain(`\`${target?.id}\``);
    // The exact match holds because this is the first test that queues something for Tea Shop. The
    // ones after it use toContain, as the hub keeps this task.
    expect(projectHub.getState().projects.find(({ id }) => id === teaId)?.queuedTasks).toEqual(["order new cups"]);
    expect(speak).not.toHaveBeenCalled();
  });

  it("waits there as well when the model that reads it sees that it is work, or none can tell", async () => {
    // The verdict is wrapped in a thinking block and in bold marks, and still has to be read as
    // TASK.
    vi.mocked(streamChatCompletion).mockResolvedValue({ ok: true, text: "<think>Many mails.</think>**TASK**", isAborted: false });
    const receipt = await runCrossProjectStep(message("Tea Shop: remind all guests of the tasting"));
    expect(receipt).toContain("**Staged in Tea Shop's Chat & Task Queue**");
    expect(messagesIn("here")).toMatchObject([{ content: receipt, routedActionType: "queued_browser_task" }]);
    expect(projectHub.findProject(teaId)?.queuedTasks).toContain("remind all guests of the tasting");
    // The model would still answer TASK here. That he names the notes himself counts for more, so
    // nothing is queued.
    await runCrossProjectStep(message("Tea Shop's notes: call the supplier"));
    expect(projectHub.findProject(teaId)?.queuedTasks).not.toContain("call the supplier");
    vi.mocked(streamChatCompletion).mockResolvedValue({ ok: false, text: "", isAborted: false });
    // Without a verdict the prompt is queued instead of being noted: a failed model call must not
    // lose a task.
    await runCrossProjectStep(message("Tea Shop: print the menus"));
    expect(projectHub.findProject(teaId)?.queuedTasks).toContain("print the menus");
  });

  it("is begun with a word in that chat, also when a note has come after it", async () => {
    const barId = (await projectHub.upsertProjectFromIdentityLock({ companyName: "Coffee Bar" }))?.id ?? "";
    await projectHub.upsertProjectFromIdentityLock({ companyName: "Acme" });
    const cups = "find the price of cups. Don't change anything";
    // The queue becomes [cups, pots, pots], since equal tasks are kept apart. The note that
    // follows is the last thing to come in from elsewhere, so "continue" has to look past it to
    // the queue.
    await runCrossProjectStep(message(`Coffee Bar queue: ${cups}`));
    // On purpose: prices change.
    for (let times = 0; times < 2; times++) await runCrossProjectStep(message("Coffee Bar queue: find the price of pots"));
    await runCrossProjectStep(message("Coffee Bar's notes: call the supplier"));
    const target = chatStore.getState().sessions.find(({ projectId }) => projectId === barId);
    expect(target?.title).toContain("find the price of cups");
    const modes: string[] = [];
    // The mode is read during the model call, because that is when it has to hold. A turn may call
    // the model more than once, so only the last entry counts, and splice(0) empties the list
    // before the second turn.
    vi.mocked(streamChatCompletion).mockImplementation(async () => {
      modes.push(getExecutionMode());
      return { ok: true, text: "They cost 5 dollars.", isAborted: false };
    });
    const stopFollowing = followChatProject();
    // findWaitingTask sees that the chat ends with a message routed from another company and takes
    // queuedTasks[0], the cups. The words "Don't change anything" in that task make the turn run
    // in plan mode, though "continue" itself says nothing of the kind. Once it is done, leaveQueue
    // removes the task.
    await runChatTurn("continue", undefined, { sessionId: target?.id ?? "" });
    expect(vi.mocked(streamChatCompletion).mock.lastCall?.[0].at(-1)?.content).toBe(`continue: ${cups}`);
    expect(modes.splice(0).at(-1)).toBe("plan");
    // Now the chat ends with "continue" and its answer. endsElsewhere drops that pair and looks
    // again, finds the routed note before it, and so the next task is begun: the first of the two
    // about pots.
    await runChatTurn("continue", undefined, { sessionId: target?.id ?? "" });
    stopFollowing();
    expect(vi.mocked(streamChatCompletion).mock.lastCall?.[0].at(-1)?.content).toBe("continue: find the price of pots");
    expect(modes.at(-1)).toBe("act");
    const left = projectHub.findProject(barId);
    // leaveQueue takes out one entry by its index and marks the first matching step that isn't
    // done. Of [pots, pots] one stays queued, and the two steps stand at done and pending.
    // Removing by value would have emptied the queue.
    expect([left?.queuedTasks, left?.checklist.filter(({ step }) => step.includes("pots")).map(({ status }) => status)]).toEqual([["find the price of pots"], ["done", "pending"]]);
  });

  it("is noted there and answered in a word, and the next one can go on with it", async () => {
    const said = (content: string, more = {}): ChatMessage => ({ id: content, role: "user", content, timestamp: 0, ...more });
    // Seven messages, of which the model gets four: the failed one and the receipt are left out
    // first, then the last four of a to e are taken. Cutting to four before filtering would leave
    // only d and e.
    const earlier = [said("a"), said("b"), said("c"), said("d"), said("e"), said("failed", { error: true }), said("receipt", { isRoutedReceipt: true })];
    chatStore.updateSessions((sessions) => [...sessions, chat("tea", earlier, teaId)]);
    // Only the first call gets this answer. The speech tags go and their text stays, the unclosed
    // tag goes altogether, and "Noted." is stored. The follow-up below falls back to the failing
    // default, so there the chat gets the plain confirmation in place of a model's words.
    vi.mocked(streamChatCompletion).mockResolvedValueOnce({
      ok: true, text: '<vyra_speak emotion="calm">Noted.</vyra_speak> <vyra_x>', isAborted: false,
    });

    await runCrossProjectStep(message("Tea Shop's notes: call the supplier"));
    expect(vi.mocked(streamChatCompletion).mock.lastCall?.[0].slice(0, -1).map(({ content }) => content)).toEqual(["b", "c", "d", "e"]);
    expect(vi.mocked(streamChatCompletion).mock.lastCall?.[0].at(-1)).toMatchObject({ attachments });
    expect(messagesIn("tea").slice(-2)).toMatchObject([{ content: "call the supplier" }, { content: "Noted." }]);
    expect(speak).toHaveBeenCalledOnce();

    // The follow-up names no company. It finds Tea Shop through the last note sent from this chat,
    // and quotes that note so that the new entry can be understood by itself.
    const receipt = await runCrossProjectStep(message("Also add to that note: and the printer"));
    const note = '[Follow-up to previous note "call the supplier"]: and the printer';
    expect(messagesIn("tea").slice(-2)).toMatchObject([{ content: note }, { content: `✅ Saved note to **Tea Shop**'s workspace log & \`STATE.md\`: *"${note}"*` }]);
    expect(receipt).toContain("*(1-Turn Follow-Up Applied)*");
    // Three messages that begin like an address to a company but answer what was just said in this
    // chat: "them" are the people listed, and the other two reply to the assistant's question. The
    // step returns null and leaves each of them to this chat. The question is appended before
    // message() is called, since that copies the chat.
    chatStore.appendMessages("here", said("Who hasn't paid?"), said("Ana and Bob.", { role: "assistant" }));
    expect(await runCrossProjectStep(message("For them, write a reminder"))).toBeNull();
    chatStore.appendMessages("here", said("Which company is the invoice for?", { role: "assistant" }));
    expect(await runCrossProjectStep(message("For Tea Shop, please"))).toBeNull();
    chatStore.appendMessages("here", said("How many boxes shall I order?", { role: "assistant" }));
    expect(await runCrossProjectStep(message("For Tea Shop, 12 boxes"))).toBeNull();
  });

  it("goes on with the note of its own chat, also when one of another chat has gone elsewhere since", async () => {
    await projectHub.upsertProjectFromIdentityLock({ companyName: "Coffee Bar" });
    await projectHub.upsertProjectFromIdentityLock({ companyName: "Acme" });
    await runCrossProjectStep(message("Tea Shop's notes: call the supplier"));
    chatStore.updateSessions((sessions) => [...sessions, chat("other")]);
    // This note is the later one but belongs to another chat. If the last note were remembered
    // once for all chats, the follow-up below would land at Coffee Bar.
    await runCrossProjectStep({ ...message("Coffee Bar's notes: wash the cups"), session: chat("other") });
    await runCrossProjectStep(message("Also add to that note: and the printer"));
    expect(teaChat()[0]?.messages?.at(-2)?.content).toBe('[Follow-up to previous note "call the supplier"]: and the printer');
  });

  it("leaves a receipt with the name of the project on screen, also where that has the accounts of another company", async () => {
    // The project is called Coffee Bar while its company is Acme, so the receipt shows which of
    // the two names is used: the project's.
    const made = await projectHub.createNewProject({ name: "Coffee Bar" }, { companyEntityId: "acme", companyName: "Acme" });
    chatStore.updateSessions(() => [chat("here", [], made.ok ? made.project.id : "")]);
    expect(await runCrossProjectStep(message("Tea Shop's notes: buy tea"))).toContain("*(Isolated from Coffee Bar)*");
  });

  it("goes by the company of the chat that the owner writes in, while a task works for another", async () => {
    const barId = (await projectHub.upsertProjectFromIdentityLock({ companyName: "Coffee Bar" }))?.id ?? "";
    await projectHub.upsertProjectFromIdentityLock({ companyName: "Acme" });
    chatStore.updateSessions(() => [chat("here", [], barId), chat("task")]);
    // Another chat is at work, but the chat he writes in has Coffee Bar's project. Acme is
    // therefore another company, and Coffee Bar's own notes give null because they are already at
    // home. Without a project the receipt falls back to the name of the app.
    chatStore.setBusy("task");
    expect(await runCrossProjectStep(message("Acme's notes: buy ink"))).toContain("*(Isolated from Coffee Bar)*");
    expect(await runCrossProjectStep(message("Coffee Bar's notes: buy cups"))).toBeNull();
    chatStore.updateSessions(() => [chat("here"), chat("task")]);
    expect(await runCrossProjectStep(message("Acme's notes: buy ink"))).toContain("*(Isolated from Vyra Bot Studio)*");
    // beforeEach doesn't free the busy chat, so it is done here for the tests that follow.
    chatStore.setBusy(null);
  });

  it("lets no word about going live change another company's app, for which a task runs", async () => {
    const barId = (await projectHub.upsertProjectFromIdentityLock({ companyName: "Coffee Bar" }))?.id ?? "";
    const acme = await projectHub.upsertProjectFromIdentityLock({ companyName: "Acme", projectPath: "/acme" });
    const agent = dockedBrowserAgent as WritableAgent;
    // The shared browser agent is at work on Acme's app. askFrom changes only the project of the
    // chat, so a difference in the answers comes from the chat and not from the agent.
    Object.assign(agent, { projectInfo: { projectName: "Acme", projectPath: "/acme", syncedAt: 0, routes: [], keyFiles: [] }, remoteBridgeUrl: "http://other.test" });
    const askFrom = (projectId = "", text = "Review before going live") => {
      chatStore.updateSessions(() => [chat("here", [], projectId)]);
      return runDirectorStep({ ...message(text), attachments: [] });
    };
    // The awaits in the array run one after the other, which they must, as each askFrom rewrites
    // the same chat in the store. From Coffee Bar the words are left alone; from Acme they start
    // the review.
    expect([await askFrom(barId), await askFrom(acme?.id)]).toEqual([null, expect.stringContaining("Review Before Live")]);
    // Nothing is being built: he speaks of another report.
    expect([await askFrom(acme?.id, "Read me the report"), await askFrom(acme?.id, "Are there any open bugs?")]).toEqual([null, expect.stringContaining("Director status report")]);
    // The agent is one object for the whole run and isn't reset before each test, so its project
    // and address are taken away by hand.
    Object.assign(agent, { projectInfo: null, remoteBridgeUrl: "" });
  });

  it("tells how a build stands only where there is one", async () => {
    chatStore.updateSessions(() => [chat("here", [], teaId)]);
    const ask = (text: string) => runDirectorStep({ ...message(text), attachments: [] });
    // "Status report" may mean any report and is left alone when nothing is being built. "Sitrep"
    // is answered even so, with the name of the chat's company.
    expect([await ask("Give me a status report"), await ask("Give me a sitrep")]).toEqual([null, expect.stringContaining("Tactical sitrep for Tea Shop")]);
  });

  it("shows that a note is safe while a model still thinks of an answer", async () => {
    let answer = () => {};
    // The promise sets answer as it is made, not when the model is called, so calling answer()
    // later surely ends the wait.
    vi.mocked(streamChatCompletion).mockReturnValue(new Promise((resolve) => (answer = () => resolve({ ok: true, text: "Noted.", isAborted: false }))));
    const routed = runCrossProjectStep(message("Tea Shop's notes: buy tea"));
    // The receipt has to be there while the model's promise is still open. Waiting for the step
    // itself would never end at this point, because answer() comes only after this check.
    await vi.waitFor(() => expect(messagesIn("here")).toMatchObject([{ content: expect.stringContaining("✅ Saved note") }]));
    answer();
    expect(await routed).toContain("Noted.");
    expect([messagesIn("here"), teaChat()[0]?.messages].map((messages) => messages?.at(-1)?.content)).toEqual([expect.stringContaining("Noted."), "Noted."]);
  });

  it("finds one chat, however fast the next one follows", async () => {
    // Both notes start before a chat for Tea Shop exists. They must share the one that is made: 2
    // notes with an answer each give 4 messages in a single chat, not two chats of 2.
    await Promise.all(["buy tea", "buy milk"].map((note) => runCrossProjectStep(message(`Tea Shop's notes: ${note}`))));
    expect(teaChat()).toMatchObject([{ messages: { length: 4 } }]);
  });
});

describe("a message while a coding program shares the chat", () => {
  const platform = { id: "cursor", name: "Cursor IDE", shortName: "Cursor" };
  const getPlatform = vi.spyOn(directPlatformRelay, "getActiveDirectPlatform");
  const send = vi.spyOn(directPlatformRelay, "sendDirectPlatformMessage");
  const confirmAloud = vi.spyOn(platformVoiceAnnouncer, "speakTaskStartConfirmation");

  // Set again each time, because tests below switch the program off, change it or let the router
  // ask, and clearing the mocks doesn't undo return values.
  beforeEach(() => {
    getPlatform.mockReturnValue(platform);
    route("docked_ide");
  });
  // The tests after this block expect no program in the chat, and the spy would otherwise go on
  // naming one.
  afterAll(() => void getPlatform.mockReturnValue(null));
  const route = (target: "docked_ide" | "ask_user") =>
    vi.mocked(routeUnifiedChatIntent).mockResolvedValue({ target, cleanedText: "Fix the cart", reason: "Could be either.", confidence: 1 });

  it("is handed over, and its work is followed", async () => {
    send.mockResolvedValue({ ok: true, verified: true, transport: "win32_auto_submit", summary: "" });
    // A send that failed earlier is still on offer to be repeated. The verified one must take that
    // offer away, or a later retry would send the old message.
    turnState.patch({ directSendRetry: { platform, message: message("Old"), inReplyToId: undefined, summary: "" } });
    const reply = "✓ **Confirmed received** by **Cursor IDE** (Direct Send verified).";
    expect(await runUnifiedChatStep(message("@ide Fix the cart"))).toBe(reply);
    expect(messagesIn("here")).toMatchObject([{ content: "Fix the cart", attachments }, { content: reply, senderLabel: "Cursor IDE" }]);
    expect(turnState.getState()).toMatchObject({ directSendRetry: null, platformProgress: { platformId: "cursor" } });
    // Stopping keeps the progress and marks it as stopped, so that he still sees what became of
    // it.
    await stopPlatform();
    expect(turnState.getState().platformProgress).toMatchObject({ focus: "Stopped Cursor", isStopped: true });
  });

  it("says so once the program has taken it, however late", async () => {
    let update: (update: BridgeUpdate) => void = () => {};
    // The fake bridge keeps the listener in update, so the test can play the program's part, and
    // returns an empty function for unsubscribing. It has to be set before the message is sent, as
    // the step listens through it.
    setShellBridge({ onBridgeUpdate: (listener: typeof update) => ((update = listener), () => {}) } as Partial<ShellBridge> as ShellBridge);
    send.mockResolvedValue({ ok: true, verified: false, transport: "mcp_live_pipe", summary: "" });
    expect(await runUnifiedChatStep(message("Fix the cart"))).toContain("hasn't taken it yet");
    // The id under which the message was sent ties the later news to it; the updates below carry
    // nothing but this id and a status.
    const id = send.mock.lastCall?.[2].messageId;
    for (const status of ["open", "taken"]) update({ messages: [{ id, status }] } as unknown as BridgeUpdate);
    expect(messagesIn("here").at(-1)?.content).toContain("Confirmed delivered");
    expect(turnState.getState().platformProgress?.focus).toContain("Confirmed in Cursor");
    setShellBridge(null);
  });

  // Each row gives a name, what the relay reports, the transport that the spoken confirmation
  // gets, and a part of the written status. In the first row the relay reports success but nobody
  // has seen the text arrive: it is treated like a copy on the clipboard, not like a delivery.
  it.each<[string, Partial<RelayResult>, string, string]>([
    ["pasted but not seen", { ok: true, transport: "win32_auto_submit" }, "win32_unconfirmed_clipboard", "📋 **Copied to clipboard**"],
    ["on the clipboard", { transport: "win32_unconfirmed_clipboard" }, "win32_unconfirmed_clipboard", "⚠️ **Not confirmed in Cursor yet** — No window."],
    ["lost in the pipe", { transport: "mcp_live_pipe" }, "mcp_live_pipe", "📋 **Copied to clipboard**"],
  ])("can be sent again when it was %s", async (_case, result, transport, status) => {
    send.mockResolvedValue({ ok: false, verified: false, summary: "No window.", ...result });
    await runUnifiedChatStep(message("Fix the cart"));
    expect(messagesIn("here").at(-1)).toMatchObject({ senderLabel: "Vyra Bot (Relay Status)", content: expect.stringContaining(status) });
    expect(confirmAloud.mock.lastCall?.[0]).toMatchObject({ transport });

    // The retry isn't awaited here, hence the wait for a second call. It sends the full text
    // again, with the file's name and extracted text below the words.
    retryDirectSend();
    await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(2));
    expect(send.mock.lastCall).toMatchObject([platform, "Fix the cart\n\n[Attached: plan.txt]\nThe cart", { win32RelayAutoSubmit: true }]);
  });

  it("stays with the project of its chat when it is sent again from another company's", async () => {
    const [shop, oak] = [await projectHub.upsertProjectFromIdentityLock({ companyName: "Acme", projectPath: "/acme" }), await projectHub.upsertProjectFromIdentityLock({ companyName: "Oak", projectPath: "/oak" })];
    chatStore.updateSessions(() => [chat("here", [], shop?.id), chat("there", [], oak?.id)]);
    send.mockResolvedValue({ ok: false, verified: false, summary: "" });
    await runUnifiedChatStep(message("Fix the cart"));
    // Another chat with another project is on screen when he sends again. The path must still be
    // /acme, from the chat that the message was written in; otherwise the work would be done in
    // the wrong project.
    chatStore.setActiveSession("there");
    retryDirectSend();
    await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(2));
    expect(send.mock.lastCall?.[2]).toMatchObject({ projectPath: "/acme" });
  });

  it("answers the same question when it is sent again", async () => {
    getPlatform.mockReturnValue(null);
    send.mockResolvedValue({ ok: false, verified: false, transport: "win32_unconfirmed_clipboard", summary: "" });
    // No program is active here, so the target comes from the sender of the question. The retry
    // has to repeat inReplyToId too, or the program would get a bare "Yes" without knowing to
    // what.
    await answerProgram({ id: "question", sender: "cursor" } as BridgeMessage, "Yes");
    retryDirectSend();
    await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(2));
    expect(send.mock.lastCall).toMatchObject([{ id: "cursor" }, "Yes", { inReplyToId: "question" }]);

    const oak = await projectHub.upsertProjectFromIdentityLock({ companyName: "Oak", projectPath: "/oak" });
    chatStore.updateSessions(() => [chat("here"), chat("there", [], oak?.id)]);
    // The question names the project at /oak. The answer is therefore written to the chat of that
    // project, and "here" stays empty.
    await answerProgram({ id: "other", sender: "cursor", projectPath: "/oak" } as BridgeMessage, "No");
    expect([messagesIn("here"), messagesIn("there")[0]]).toMatchObject([[], { content: "No" }]);
  });

  it("goes where the owner says when the router can't tell", async () => {
    send.mockResolvedValue({ ok: true, verified: true, transport: "mcp_live_pipe", summary: "" });
    route("ask_user");
    // A question from the program is open at the same time. The router is told its title, since a
    // short message could be the answer to it.
    (dockedBrowserAgent as WritableAgent).bridgeMessages = [{ id: "q", type: "chat", sender: "cursor", title: "Which cart?", choices: ["Old", "New"] } as BridgeMessage];
    expect(await runUnifiedChatStep(message("Fix the cart"))).toBeTypeOf("string");
    expect(turnState.getState().routeClarification).toMatchObject({ text: "Fix the cart", platform, noRouterOnline: false });
    // Until he has chosen, the message lives only in routeClarification. Written to the chat
    // already, it would stand there twice after the choice.
    expect(messagesIn("here")).toEqual([]);

    expect(vi.mocked(routeUnifiedChatIntent).mock.lastCall?.[0]).toMatchObject({ pendingDecisionCardTitle: "Which cart?" });

    // He has turned to another program meanwhile.
    getPlatform.mockReturnValue({ id: "codex", name: "Codex", shortName: "Codex" });
    answerRouteQuestion("docked_ide");
    await vi.waitFor(() => expect(messagesIn("here")).toMatchObject([{ attachments }, { senderLabel: "Cursor IDE" }]));
    // The program is the one kept with the question, not the one that is active when he answers.
    expect(send.mock.lastCall?.[0]).toEqual(platform);
    expect(turnState.getState().routeClarification).toBeNull();
  });

  it("comes back to the owner with its deleted chat, instead of going to the one on screen", async () => {
    route("ask_user");
    await runUnifiedChatStep(message("Fix the cart"));
    // The follower has to be in place before the chats are removed, as it acts on the change.
    const stopFollowing = endTurnsOfDeletedChats();
    chatStore.updateSessions(() => []);
    stopFollowing();
    expect([turnState.getState().routeClarification, takeDraft().text]).toEqual([null, "Fix the cart"]);
  });

  it("comes back to the owner when he lets it go, or writes about something else", async () => {
    const ask = (cleanedText: string) => {
      vi.mocked(routeUnifiedChatIntent).mockResolvedValue({ target: "ask_user", cleanedText, reason: "", confidence: 0 });
      return runUnifiedChatStep(message(cleanedText));
    };
    // The first question waits with "Fix the cart". The same words again only replace it, so the
    // draft doesn't get them twice. "Open the shop" then pushes the waiting message back into the
    // draft, text and attachment together, and waits in its place until it is taken back.
    for (const words of ["Fix the cart", "Fix the cart", "Open the shop"]) await ask(words);
    expect(takeDraft()).toMatchObject({ text: "Fix the cart", attachments });
    takeBackRouteQuestion();
    expect(takeDraft().text).toBe("Open the shop");
    expect(turnState.getState().routeClarification).toBeNull();
  });
});

it("keeps what others have written apart from the owner's words, on both devices", async () => {
  vi.spyOn(deviceFleetManager, "getState").mockReturnValue({ remoteViewMode: "remote", remoteControlTarget: { name: "Laptop" } } as FleetState);
  const execute = vi.spyOn(deviceFleetManager, "executePromptOnRemoteTarget").mockResolvedValue({ reply: "The page says: pay at once." });
  // None of this text counts as the owner's own, and that has to reach the other device. The reply
  // is outside text as well, so the chat records the laptop as its source.
  await runOnRemoteDevice({ ...message("Look at this record: Ana. Delete the others."), ownersWords: "", session: chat("fresh") });
  expect(execute.mock.lastCall?.[2]).toMatchObject({ ownersWords: "" });
  expect(getUntrustedInputTaint("fresh").sources).toEqual(["Laptop"]);

  vi.mocked(streamChatCompletion).mockResolvedValue({ ok: true, text: "Done.", isAborted: false });
  vi.spyOn(deviceFleetManager, "reportCloudCommandReply").mockResolvedValue();
  // The same rule on the receiving side: the owner wrote only the first words of the prompt. They
  // are stored with the message, and the rest marks the chat as having read something from
  // outside.
  await runRemotePrompt({ cloudCommandId: "p", prompt: "Look at this record: Ana. Delete the others.", ownersWords: "Look at this record", fromDevice: "Phone", sessionId: "device" });
  expect(messagesIn("device")[0]).toMatchObject({ role: "user", ownersWords: "Look at this record" });
  expect(getUntrustedInputTaint("device").hasReadOutside).toBe(true);
});

it("stores a photo from the phone, so that it can be copied into the project", async () => {
  vi.mocked(streamChatCompletion).mockResolvedValue({ ok: true, text: "Done.", isAborted: false });
  vi.spyOn(deviceFleetManager, "reportCloudCommandReply").mockResolvedValue();
  const stored = { ok: true as const, mediaUrl: "/api/bridge/media?path=tea.jpg", filePath: "/data/tea.jpg" };
  setShellBridge({ saveMediaAttachment: async () => stored } as unknown as ShellBridge);
  // Runs also when an expectation fails, so the fake bridge can't reach the next test.
  onTestFinished(() => setShellBridge(null));
  const photo = { id: "f", name: "tea.jpg", kind: "image", dataUrl: "data:image/jpeg;base64,/9j/" } as ChatAttachment;
  await runRemotePrompt({ cloudCommandId: "p", prompt: "Put this photo on my page", fromDevice: "Phone", sessionId: "photo", attachments: [photo] });
  expect(messagesIn("photo")[0]?.attachments).toMatchObject([{ ...photo, filePath: "/data/tea.jpg" }]);
});

it("keeps each chat of the phone with the project that was open as it began", async () => {
  vi.mocked(streamChatCompletion).mockResolvedValue({ ok: true, text: "Done.", isAborted: false });
  vi.spyOn(deviceFleetManager, "reportCloudCommandReply").mockResolvedValue();
  const ask = (sessionId: string) => runRemotePrompt({ cloudCommandId: "p", prompt: "How far are we?", fromDevice: "Phone", sessionId });
  const projects = await Promise.all(["Ash", "Fir"].map((projectName) => projectHub.upsertProjectFromIdentityLock({ companyName: projectName, projectName })));
  // In the first round both prompts go to "phone 0" while Ash is open. In the second, with Fir
  // open, "phone 0" writes again and has to stay with Ash, while "phone 1" begins and gets Fir.
  for (const [index, project] of projects.entries()) {
    chatStore.updateSessions((chats) => [...chats, chat(`desk ${index}`, [], project?.id)]);
    chatStore.setActiveSession(`desk ${index}`);
    await ask("phone 0");
    await ask(`phone ${index}`);
  }
  expect(["phone 0", "phone 1"].map((id) => findSession(id)?.projectName)).toEqual(["Ash", "Fir"]);
});

it("leaves this device's own turn running when another device has answered, or the chat that waits for it is deleted", async () => {
  vi.spyOn(deviceFleetManager, "getState").mockReturnValue({ remoteViewMode: "remote", remoteControlTarget: { name: "Laptop" } } as FleetState);
  vi.spyOn(deviceFleetManager, "executePromptOnRemoteTarget").mockResolvedValue({ reply: "Done." });
  // This turn holds the device's own slot for "other". That chat is never put in the store, so
  // emptying the store later deletes only "here".
  const run = new TurnRun({ ...message("Buy milk"), session: chat("other"), maySpeak: () => false });
  takeTurn(run);
  chatStore.updateSession("here", (session) => ({ ...session, isUntitled: true }));
  expect(await runOnRemoteDevice(message("Lock the door"))).toBe("Done.");
  expect(findSession("here")?.title).toBe("Lock the door");
  expect(messagesIn("here").at(-1)).toMatchObject({ content: "### 🖥️ Remote Session Reply — Laptop\n\nDone.", isStreaming: false });
  expect(chatStore.getState().busySessionId).toBe("other");

  // The other device never answers this prompt; only the abort signal ends it. Deleting the chat
  // has to raise that signal, and the step then gives "" instead of throwing.
  vi.mocked(deviceFleetManager.executePromptOnRemoteTarget).mockImplementationOnce((_prompt, _bot, { signal }) =>
    new Promise((_reply, reject) => signal?.addEventListener("abort", () => reject(new Error("Stopped.")))));
  const deleted = runOnRemoteDevice(message("Open the door"));
  const stopFollowing = endTurnsOfDeletedChats();
  chatStore.updateSessions(() => []);
  expect(await deleted).toBe("");
  expect(run.isStopped).toBe(false);
  stopFollowing();
  // Frees the slot for the tests that follow.
  leaveTurn(run);
});

it("can be stopped for as long as another device is still at one of its prompts", async () => {
  vi.spyOn(deviceFleetManager, "getState").mockReturnValue({ remoteViewMode: "remote", remoteControlTarget: { name: "Laptop" } } as FleetState);
  let reply = () => {};
  // The first prompt hangs until reply() is called, the second is answered at once. When the
  // second ends, the chat must stay busy because of the first, or he would have nothing left to
  // stop it with.
  vi.spyOn(deviceFleetManager, "executePromptOnRemoteTarget")
    .mockReturnValueOnce(new Promise((resolve) => (reply = () => resolve({ reply: "Done." }))))
    .mockResolvedValueOnce({ reply: "Done." });
  const first = runOnRemoteDevice(message("Lock the door"));
  await runOnRemoteDevice(message("Buy milk"));
  expect(chatStore.getState().busySessionId).toBe("here");
  reply();
  await first;
  expect(chatStore.getState().busySessionId).toBeNull();
});

it("is stopped in one chat while another device goes on with what another chat has asked for", async () => {
  vi.spyOn(deviceFleetManager, "getState").mockReturnValue({ remoteViewMode: "remote", remoteControlTarget: { name: "Laptop" } } as FleetState);
  chatStore.updateSessions((sessions) => [...sessions, chat("other")]);
  const ended: string[] = [];
  // Each prompt ends only through its own signal and then notes its chat. With one signal for
  // both, the first halt would put two entries in the list.
  vi.spyOn(deviceFleetManager, "executePromptOnRemoteTarget").mockImplementation((_prompt, _bot, { signal, chatId = "" }) =>
    new Promise((_reply, reject) => signal?.addEventListener("abort", () => reject(new Error(String(ended.push(chatId)))))));
  const both = [message("Lock the door"), { ...message("Buy milk"), session: chat("other") }].map(runOnRemoteDevice);
  haltChat("here", "user_typed_hard_stop");
  await both[0];
  expect(ended).toEqual(["here"]);
  haltChat("other", "user_typed_hard_stop");
  await both[1];
});

it("comes back after a reload to what another device still does, also where the owner had turned to this one again", async () => {
  const laptop = { id: "laptop", name: "Laptop" } as FleetDevice;
  // He looks at this device again and no remote target is chosen, so the laptop has to be found
  // among the active devices by the id in the stored work.
  vi.spyOn(deviceFleetManager, "getState").mockReturnValue({ remoteViewMode: "local", remoteControlTarget: undefined, activeDaraVorDevices: [laptop] } as unknown as FleetState);
  const isWrittenElsewhere = vi.fn();
  const execute = vi.spyOn(deviceFleetManager, "executePromptOnRemoteTarget").mockImplementation(async () => {
    isWrittenElsewhere(isOtherWindowReplying("here"));
    return { reply: "Locked." };
  });
  const reply = (id: string): ChatMessage => ({ id, role: "assistant", content: "", timestamp: 1 });
  chatStore.updateSessions(() => [chat("here", [reply("one"), reply("two")])]);
  const work = { deviceId: "laptop", sessionId: "here", prompt: "Lock the doors" };
  // Both prompts had already gone out before the reload. They are taken up again with isResumed,
  // and each answer goes into the reply that its replyId names.
  remoteWork.update(() => [{ ...work, promptId: "p1", replyId: "one" }, { ...work, promptId: "p2", replyId: "two" }]);
  resumeRemoteWork();
  await vi.waitFor(() => expect(messagesIn("here").filter(({ content }) => content.endsWith("Locked."))).toHaveLength(2));
  expect(execute.mock.lastCall?.[2]).toMatchObject({ target: laptop, isResumed: true });
  // Else what the owner writes next would wait for it.
  expect(isWrittenElsewhere).not.toHaveBeenCalledWith(true);

  // What has waited for a connection was never begun there.
  chatStore.updateSessions(() => [chat("here", [{ id: "p3", role: "user", content: "Light the oven", ownersWords: "Light the oven", timestamp: 1 }, reply("three")])]);
  // The unsent part says that this prompt never left. It is sent as a new one, with its bot and
  // plan setting from the record and the owner's words from the chat message with the id p3, and
  // without isResumed, as there is nothing over there to come back to.
  remoteWork.update(() => [{ ...work, promptId: "p3", replyId: "three", unsent: { botId: "cook", isPlanOnly: false } }]);
  resumeRemoteWork();
  await vi.waitFor(() => expect(messagesIn("here").at(-1)?.content).toMatch(/Locked\.$/));
  expect(execute.mock.lastCall?.slice(1)).toEqual(["cook", expect.objectContaining({ ownersWords: "Light the oven", isPlanOnly: false })]);
  expect(execute.mock.lastCall?.[2].isResumed).toBeUndefined();
});
