// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { resultOf } from "#agent/browser/actions/step-result.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { streamChatCompletion } from "#models/clients/stream-chat-completion.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { completeBotVoiceEngine } from "#voice/voice-parts.ts";
import { runChatTurn } from "../run-chat-turn.ts";

vi.mock("#models/clients/stream-chat-completion.ts");
// Each browser step succeeds at once, so a reply with an action leads straight to the next
// request.
vi.spyOn(dockedBrowserAgent, "runStep").mockResolvedValue(resultOf("Done."));
completeBotVoiceEngine();
const feed = vi.spyOn(botVoiceEngine, "feedStreamingText").mockImplementation(() => {});
/**
 * A reply is fed repeatedly while it streams in. Only the call with isWhole set counts as one
 * reply read out.
 */
const heard = () => feed.mock.calls.filter(([, , isWhole]) => isWhole).map(([text]) => text);

const lookUp = 'I\'ll look. <vyra_action>{"tool":"click","target":"#1"}</vyra_action>';

/**
 * Without replies of its own, a test gets two steps: one that clicks, then one that answers.
 */
async function askForPrice(...replies: string[]): Promise<void> {
  feed.mockClear();
  if (replies.length === 0) replies = [lookUp, "It costs 3 euros."];
  vi.mocked(streamChatCompletion).mockImplementation(async (_messages, _settings, _provider, _model, { onChunk }) => {
    const text = replies.shift() ?? "";
    onChunk(text);
    return { ok: true, text, isAborted: false };
  });
  await runChatTurn("What does the tea cost?");
}

beforeEach(() => {
  chatStore.updateSessions(() => [{ id: "here", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" }]);
  chatStore.setActiveSession("here");
});
afterEach(() => {
  // The live session and the speaker's lock outlast a turn, so both are reset for the next test.
  botVoiceEngine.emitStatus({ isLiveSession: false });
  localStorage.clear();
});

it("lets who asks aloud hear the result, too", async () => {
  await askForPrice();
  // Outside a live session only the first reply is heard; the result after the click stays silent.
  // Inside one, both are.
  expect(heard()).toEqual([lookUp]);
  botVoiceEngine.emitStatus({ isLiveSession: true });
  await askForPrice();
  expect(heard()).toEqual([lookUp, expect.stringContaining("It costs 3 euros.")]);
});

it("speaks an answer that stands in the first reply's action, once", async () => {
  const finish = (summary: string) => `<vyra_action>{"tool":"finish_task","summary":"${summary}"}</vyra_action>`;
  await askForPrice(finish("It costs 3 euros."));
  // The summary stands only in the action, so it is spoken on its own afterwards. In the next case
  // the reply's words say it already, and one whole reading is enough.
  expect(heard()).toEqual([finish("It costs 3 euros."), "It costs 3 euros."]);
  await askForPrice(`It costs 3 euros. ${finish("It costs 3 euros.")}`);
  expect(heard()).toHaveLength(1);
});

it("speaks after another window has ended, unless the owner wants silence", async () => {
  const key = "vyra_global_audio_turn_mutex";
  // Ending takes two things: the lock goes, and the broadcast tells the waiting window. With
  // isStopped, the owner wanted silence there.
  const endOther = (isStopped = false) => {
    localStorage.removeItem(key);
    sendBroadcast("vyra_swarm_bus", { type: "swarm:voice-speaking-end", botId: "main", windowId: "other", timestamp: 0, isStopped });
  };
  const speakElsewhere = () => localStorage.setItem(key, JSON.stringify({ holderBotId: "main", windowId: "other", acquiredAt: Date.now() }));
  speakElsewhere();
  await askForPrice();
  endOther(true);
  // Outlasts the longest wait after a speaker, 220 + 300 = 520 ms, so a reply that was going to be
  // read would have begun.
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(feed).not.toHaveBeenCalled();
  // The silent end left the reply in the queue; an ordinary end lifts the silence and lets the
  // same reply be read.
  endOther();
  await vi.waitFor(() => expect(heard()).toEqual([lookUp]));

  speakElsewhere();
  await askForPrice();
  // Silence asked for in this window drops the reply for good: its silenceCount no longer matches
  // the engine's when the queue is looked through.
  botVoiceEngine.stopSpeaking();
  endOther();
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(feed).not.toHaveBeenCalled();
});

it("speaks after a window that ended without a word, and not as the rest of a reply that was stopped", async () => {
  // The real feed has to run from here on, since this is about how it cuts text into sentences.
  feed.mockRestore();
  const heardSentences = vi.spyOn(botVoiceEngine, "enqueueLiveSentence").mockImplementation(() => {});
  // The stopped reply begins with the same sentence as the next one. Unless the speech is reset
  // for a new run, that sentence would pass for one already spoken.
  botVoiceEngine.feedStreamingText("It costs 3 euros. The oth", loadSettings(), false);
  botVoiceEngine.stopSpeaking();
  heardSentences.mockClear();
  localStorage.setItem("vyra_global_audio_turn_mutex", JSON.stringify({ holderBotId: "main", windowId: "other", acquiredAt: Date.now() }));
  await askForPrice("It costs 3 euros.");
  expect(heardSentences).not.toHaveBeenCalled();
  // The lock goes without a broadcast, as when a window crashes. The check every 2000 ms notices
  // it, and with up to 520 ms of delay the reply begins well within 4000 ms.
  localStorage.clear();
  await vi.waitFor(() => expect(heardSentences).toHaveBeenCalledWith("It costs 3 euros.", expect.anything()), 4000);
});

it("reads out each reply to its end before the next one, but none over a new question", async () => {
  feed.mockRestore();
  vi.mocked(botVoiceEngine.enqueueLiveSentence).mockRestore();
  const heardSentences: string[] = [];
  let endSentence = () => {};
  botVoiceEngine.speakSentenceWithSystemPromise = (text) => {
    heardSentences.push(text);
    // A sentence lasts until the test calls endSentence, which keeps speech under way for as long
    // as the test needs.
    return new Promise((resolve) => (endSentence = resolve));
  };
  const replies = ["It costs 3 euros. The cup costs 5.", "It is green.", "It opens at 9.", "Yes."];
  vi.mocked(streamChatCompletion).mockImplementation(async (_messages, _settings, _provider, _model, { onChunk }) => {
    const text = replies.shift() ?? "";
    onChunk(text);
    return { ok: true, text, isAborted: false };
  });
  // Both questions are asked at once. The second answer may begin only after both sentences of the
  // first have ended.
  await Promise.all([runChatTurn("What does the tea cost?"), runChatTurn("And what colour is it?")]);
  for (const sentence of ["It costs 3 euros.", "The cup costs 5.", "It is green."]) {
    await vi.waitFor(() => expect(heardSentences.at(-1)).toBe(sentence), 2000);
    endSentence();
  }
  await runChatTurn("When does the shop open?");
  await vi.waitFor(() => expect(heardSentences.at(-1)).toBe("It opens at 9."), 2000);
  // "It opens at 9." is never ended by the test, yet "Yes." must be heard: a new question cuts off
  // what is being read.
  await runChatTurn("Is that sure?");
  await vi.waitFor(() => expect(heardSentences.at(-1)).toBe("Yes."), 2000);
  // Two sentences from the first reply and one from each of the other three: nothing is repeated
  // or left out.
  expect(heardSentences).toHaveLength(5);
  botVoiceEngine.stopSpeaking();
});
