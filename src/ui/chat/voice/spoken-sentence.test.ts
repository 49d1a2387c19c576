// @vitest-environment happy-dom
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { startActiveBotVoiceBinding } from "#bots/voices/active-bot-binding.ts";
import { chatStore, findSession, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { changeDraft, composerDraft, takeDraft } from "#conversation/session/composer-draft.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { followQuestionsElsewhere } from "#turn/answers/questions-elsewhere.ts";
import { newSession } from "#turn/sessions/new-session.ts";
import { directPlatformRelay } from "#workbench/platforms/direct-platform-relay.ts";
import { platformPersonaStore } from "#workbench/platforms/platform-persona.ts";
import { secureBlock } from "../secure/secure-block.ts";
import { routeSpokenSentence } from "./spoken-sentence.ts";

/**
 * One mock serves the whole file, so its calls are cleared before each test.
 */
const send = vi.fn<(text: string) => void>();
/**
 * Passes on the text alone and drops the chat id, so the expected calls are lists of one string.
 * Tests that care about the chat call routeSpokenSentence themselves.
 */
const hear = (text: string, isOwners: boolean) => routeSpokenSentence(text, { isOwners, begunAt: Date.now() }, (said) => send(said));
const say = (text: string) => hear(text, true);

// The draft lives in a module store that outlasts a test. Taking it empties the text field, so
// words kept back by one test don't turn up in the next.
beforeEach(() => {
  takeDraft();
  send.mockClear();
});

it("sends what the owner says, but neither silence nor what is meant for the studio itself", () => {
  // The blank ends at the check for an empty sentence, and the wish about the composer is taken as
  // an interface command. Only the third gets through, without the spaces around it.
  for (const said of ["  ", "Make the composer bigger.", " Run the checks. "]) say(said);
  expect(send.mock.calls).toEqual([["Run the checks."]]);
});

it("takes a short answer only from who is known to be the owner", () => {
  const messages = (content: string) => [{ id: "msg", role: "assistant" as const, content, timestamp: 1 }];
  const chat = { id: "here", title: "", botId: "", createdAt: 0, updatedAt: 0, provider: "", model: "" };
  chatStore.updateSessions(() => [{ ...chat, messages: messages("Shall I delete it? It can't be undone.") }]);
  chatStore.setActiveSession("here");
  // The open question makes "Okay." and "The second one." count as answers, and from an unknown
  // voice these end in a toast. "Stop!" and a full question answer nothing, so they are sent
  // whoever speaks.
  for (const text of ["Okay.", "The second one.", "Stop!", "What would that change for the shop?"]) hear(text, false);
  expect(send.mock.calls).toEqual([["Stop!"], ["What would that change for the shop?"]]);
  // From the owner the same short answer goes through, without the wake phrase in front.
  say("Hey Oriwen, okay.");
  expect(send).toHaveBeenLastCalledWith("okay.");
  // With no question left open, a short sentence from an unknown voice is sent as well. The name
  // is taken off at the end of a sentence, too.
  chatStore.updateSessions(() => [{ ...chat, messages: messages("It is deleted.") }]);
  hear("Thanks, Oriwen.", false);
  expect(send).toHaveBeenLastCalledWith("Thanks");
});

it("sends a sentence to the chat in which he has begun it", async () => {
  const sentTo: string[] = [];
  for (const id of ["oak", "tea"]) {
    chatStore.setActiveSession(id);
    const begunAt = Date.now();
    // The clock has to move on before the chat changes. Otherwise "elm" could come on screen in
    // the same millisecond as begunAt, and the lookup by time couldn't tell which of the two chats
    // he was speaking to.
    await vi.waitFor(() => expect(Date.now()).toBeGreaterThan(begunAt));
    // Only the first round changes the chat in the middle of the sentence: "oak" is still
    // expected, though "elm" is on screen by the time it is routed. "tea" is the plain case,
    // without a change.
    if (id === "oak") chatStore.setActiveSession("elm");
    routeSpokenSentence("Delete the drafts.", { isOwners: true, begunAt }, (_text, sessionId) => sentTo.push(sessionId));
  }
  expect(sentTo).toEqual(["oak", "tea"]);
});

it("takes no words for a card that came up while he spoke", async () => {
  // One millisecond back, so that the sentence surely begins before the card below appears.
  const begunAt = Date.now() - 1;
  const isPaid = dockedBrowserAgent.requestMandatoryApproval({ tool: "click" }, 'Click element "Pay" on Bank', new AbortController().signal, { isAboutPage: false });
  await vi.waitFor(() => expect(dockedBrowserAgent.pendingApproval).not.toBeNull());
  routeSpokenSentence("Go ahead.", { isOwners: true, begunAt }, send);
  expect(send).not.toHaveBeenCalled();
  // The same words, begun after the card came up, count as an answer to it and reach send.
  routeSpokenSentence("Go ahead.", { isOwners: true, begunAt: Date.now() + 1 }, send);
  expect(send).toHaveBeenCalledOnce();
  // Settles the card, so that the request can end and no approval stays pending for the tests that
  // follow, which share this agent.
  dockedBrowserAgent.pendingApproval?.resolve(false);
  await isPaid;
});

it("takes a yes for no other task than the one that the owner has heard ask last, in whichever window", async () => {
  // Listening for questions of other windows has to start before the first broadcast below, and
  // ends with the test.
  onTestFinished(followQuestionsElsewhere());
  await updateSettings((settings) => ({ ...settings, autoSpeak: true }));
  chatStore.setActiveSession("tea");
  const ask = (sessionId: string) => sendBroadcast("daravor_approval", { type: "asked", id: sessionId, sessionId, tool: "click", site: "crm.test", text: 'Click "Delete client"', reason: "" });
  ask("oak");
  // The broadcast arrives at some later moment, so the yes is repeated until the chat that asks
  // comes on screen. A yes said before that may reach send, which is why the mock is cleared
  // afterwards.
  await vi.waitFor(() => {
    say("Go ahead.");
    expect(getCurrentChatSessionId()).toBe("oak");
  });
  send.mockClear();
  // The first yes only turned to "oak". Now that the owner sees the question there, the second one
  // is sent as his answer.
  say("Go ahead.");
  expect(send).toHaveBeenCalledOnce();

  // From here on this window has a card of its own, beside the question that "elm" is about to
  // ask.
  const isPaid = dockedBrowserAgent.requestMandatoryApproval({ tool: "click" }, 'Click element "Pay" on Bank', new AbortController().signal, { isAboutPage: false });
  await vi.waitFor(() => expect(dockedBrowserAgent.pendingApproval).not.toBeNull());
  ask("elm");
  // Until the question of "elm" has arrived, a yes still belongs to the card here and is sent.
  // Clearing within each try makes the check look at the latest yes alone, which must reach
  // neither task.
  await vi.waitFor(() => {
    send.mockClear();
    say("Go ahead.");
    expect(send).not.toHaveBeenCalled();
  });
  // The chat stays where it was: turning to "elm" while this window shows its own card would leave
  // the next yes ambiguous.
  expect(getCurrentChatSessionId()).toBe("oak");
  dockedBrowserAgent.pendingApproval?.resolve(false);
  await isPaid;
});

it("gives what is said to a bot by name to that bot, in its own chat", async () => {
  const max = await botManager.programOrUpgradeBot({ name: "Max" });
  const stop = startActiveBotVoiceBinding();
  onTestFinished(stop);
  chatStore.updateSessions(() => []);
  chatStore.setActiveSession("");
  // Notes whose chat is on screen at the moment of sending. Looking afterwards wouldn't show
  // whether the turn to Max came before the sentence went out.
  const chatsWhenSent: (string | undefined)[] = [];
  send.mockImplementationOnce(() => void chatsWhenSent.push(findSession(getCurrentChatSessionId())?.botId));
  // Somebody other than Max has to be active, or calling him by name would change nothing and the
  // test would prove little.
  await botManager.selectBot(botManager.getState().bots.find(({ id }) => id !== max.id)?.id ?? "");
  say("Hey Max, run the checks.");
  expect(send).toHaveBeenCalledWith("run the checks.");
  expect(chatsWhenSent).toEqual([max.id]);

  // Max's only chat is about none.
  const oak = await projectHub.upsertProjectFromIdentityLock({ projectName: "Oak" });
  // A chat about Oak is on screen while another bot is active, so Max has to be given the project
  // along with the sentence.
  chatStore.updateSessions((chats) => [...chats, newSession({ id: "oak", title: "", botId: "" }, oak)]);
  chatStore.setActiveSession("oak");
  await botManager.selectBot(botManager.getState().bots.find(({ id }) => id !== max.id)?.id ?? "");
  say("Hey Max, write the invoice.");
  // Both have to hold at once: the chat is Max's, and it is about the project that was on screen,
  // not the one his earlier chat was about.
  expect(findSession(getCurrentChatSessionId())).toMatchObject({ botId: max.id, projectId: oak?.id });
});

it("keeps a spoken secret back, beside what was typed, until he has said what becomes of it", () => {
  // The trailing space matters for the expected text, in which the spoken words follow directly on
  // what was typed.
  changeDraft(() => ({ text: "Note this: " }));
  say("My password is Tr0ub4dor&3");
  expect(send).not.toHaveBeenCalled();
  expect(composerDraft.getState().text).toBe("Note this: My password is Tr0ub4dor&3");
  expect(secureBlock.getState()).toMatchObject({ isHoldingBack: true });
});

it("leaves what is meant for a coding program in the text field, unless the owner wants it sent at once", () => {
  directPlatformRelay.focusPlatform({ id: "editor", name: "Editor", shortName: "Editor" });
  onTestFinished(directPlatformRelay.clearDirectPlatform);
  // Stored before there was a choice.
  platformPersonaStore.updatePersona("editor", { speechMode: "full_reply" });
  // Only speechMode is stored for this program, and the sentences still wait for review: a persona
  // without a stored dictationSubmitMode is treated as "paste_review". The second sentence joins
  // the first with a space between them.
  say("Add a button.");
  say("Make it blue.");
  expect(send).not.toHaveBeenCalled();
  expect(composerDraft.getState().text).toBe("Add a button. Make it blue.");

  takeDraft();
  // Sending at once lifts the review, but not the check for secrets: the harmless sentence goes
  // out, and the password still ends up in the text field.
  platformPersonaStore.updatePersona("editor", { dictationSubmitMode: "auto_send" });
  say("Make it red.");
  say("My password is Tr0ub4dor&3");
  expect(send.mock.calls).toEqual([["Make it red."]]);
  expect(composerDraft.getState().text).toBe("My password is Tr0ub4dor&3");
});
