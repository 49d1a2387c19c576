// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { beforeEach, expect, it, vi } from "vitest";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BridgeProgram, BridgeUpdate } from "#common/operations/bridge-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { VoiceModeId } from "#voice/voice-types.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { completeBotVoiceEngine } from "#voice/voice-parts.ts";
import { directPlatformRelay } from "./direct-platform-relay.ts";
import { platformPersonaStore } from "./platform-persona.ts";
import { platformVoiceAnnouncer } from "./platform-voice-announcer.ts";
import type { PlatformSpeechMode } from "./platform-persona.ts";
import { buildRelayAcknowledgement, reduceToSpeakableText } from "./speakable-text.ts";

completeBotVoiceEngine();
const settings = { ...loadSettings(), voiceEnabled: true, autoSpeak: true };
const heard: string[] = [];
// Nothing is really spoken. An entry holds the voice that the engine has at the moment of the
// call, then the text, so a test also sees whether the program's profile was in place in time.
vi.spyOn(botVoiceEngine, "speak").mockImplementation(async (text) => {
  heard.push(`${botVoiceEngine.activeBotVoiceProfile?.kokoroVoiceId}: ${text}`);
});
const isAnotherSpeaking = vi.spyOn(botVoiceEngine, "isAnotherBotSpeaking");
const reply = (markdown: string, isAwaited = true) =>
  platformVoiceAnnouncer.speakPlatformReply({ platformId: "claude_code", markdown, settings, isAwaited });

// Emptied in place, because the spy pushes into this very array. Personas and alerts aren't reset:
// the voice chosen in the first test still applies in the later ones, and these look for the text
// within an entry, not for the whole of it.
beforeEach(() => {
  heard.length = 0;
  isAnotherSpeaking.mockReturnValue(false);
});

it("lets a program speak in its own voice, and gives the engine back", async () => {
  await reply("The cart is done.");
  platformPersonaStore.updatePersona("platform:claude_code", { voiceProfile: { engine: "kokoro", kokoroVoiceId: "am_puck" } });
  await reply("It works.");
  expect(heard).toEqual(["bf_emma: The cart is done.", "am_puck: It works."]);
  expect(botVoiceEngine.activeBotId).not.toContain("platform:");

  const silence = vi.spyOn(botVoiceEngine, "stopSpeaking");
  // Set by hand, as if the program were in the middle of a reply, so that switching its voice off
  // has something to silence.
  botVoiceEngine.activeBotId = "platform:claude_code";
  platformPersonaStore.toggleVoiceEnabled("claude_code");
  await vi.waitFor(() => expect(silence).toHaveBeenCalledOnce());
  await reply("Nobody hears this.");
  platformPersonaStore.toggleVoiceEnabled("claude_code");
  expect(heard).toHaveLength(2);
});

it("waits until others have spoken, unless the owner has silenced them", async () => {
  const endOfSpeech = { type: "swarm:voice-speaking-end" as const, botId: "main", windowId: "", timestamp: 0 };
  isAnotherSpeaking.mockReturnValue(true);
  // The call ends although nothing has been said: the reply is put by, not lost.
  await reply("First.");
  isAnotherSpeaking.mockReturnValue(false);
  sendBroadcast("vyra_swarm_bus", endOfSpeech);
  await vi.waitFor(() => expect(heard).toEqual([expect.stringContaining("First.")]));

  isAnotherSpeaking.mockReturnValue(true);
  await reply("Second.");
  isAnotherSpeaking.mockReturnValue(false);
  // The same end of speech, but marked as the owner's own doing, so what waits must not start up
  // at once.
  sendBroadcast("vyra_swarm_bus", { ...endOfSpeech, isStopped: true });
  // That nothing happens can't be waited for as an event, so real time has to pass before the
  // count is checked.
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(heard).toHaveLength(1);
  await platformVoiceAnnouncer.consumeAndSpeakPendingAlert("claude_code", settings);
  expect(heard[1]).toContain("Second.");
});

it("speaks although the window that spoke has crashed", async () => {
  vi.useFakeTimers();
  isAnotherSpeaking.mockReturnValue(true);
  await reply("First.");
  // No end of speech is broadcast in this test. For five seconds the other still counts as
  // speaking and the reply is held; once that stops, it has to be noticed within three.
  await vi.advanceTimersByTimeAsync(5_000);
  expect(heard).toEqual([]);
  isAnotherSpeaking.mockReturnValue(false);
  await vi.advanceTimersByTimeAsync(3_000);
  vi.useRealTimers();
  expect(heard).toEqual([expect.stringContaining("First.")]);
});

it("shows who speaks in another window, until it ends or the window has crashed", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const turn = vi.spyOn(botVoiceEngine, "getActiveGlobalSpeaker").mockReturnValue({ holderBotId: "leo", windowId: "other" });
  const speaker = () => platformVoiceAnnouncer.getState().speakerId;
  const end = platformVoiceAnnouncer.subscribe(() => {});
  sendBroadcast("vyra_swarm_bus", { type: "swarm:voice-speaking-start", botId: "leo", windowId: "other", timestamp: 0 });
  await vi.waitFor(() => expect(speaker()).toBe("leo"));
  // Ten seconds alone change nothing, as the engine still names a holder. When it names none, the
  // speaker has to go within three seconds, though no end was announced.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(speaker()).toBe("leo");
  turn.mockReturnValue(null);
  await vi.advanceTimersByTimeAsync(3_000);
  expect(speaker()).toBe("");
  end();
  turn.mockRestore();
  vi.useRealTimers();
});

it("keeps what nobody has asked for until the owner turns to the program", async () => {
  await reply("I have found a fault.", false);
  expect(heard).toEqual([]);
  // A function, as the alert has to be read anew after a step. Alerts are kept under the prefixed
  // id, while the calls above and below take the bare one.
  const alert = () => platformVoiceAnnouncer.getState().alerts["platform:claude_code"];
  expect(alert()).toEqual({ reason: "finished", previewText: "I have found a fault.", spokenText: "I have found a fault." });
  await platformVoiceAnnouncer.consumeAndSpeakPendingAlert("claude_code", settings);
  expect(heard).toHaveLength(1);
  expect(alert()).toBeUndefined();

  // Who works in silence still sees who needs him.
  const silent = { platformId: "claude_code", settings: { ...settings, voiceEnabled: false }, isAwaited: false, isBlocker: true };
  await platformVoiceAnnouncer.speakPlatformReply({ ...silent, markdown: "May I deploy?" });
  expect(alert()).toEqual({ reason: "needs_approval", previewText: "May I deploy?", spokenText: "" });

  await platformVoiceAnnouncer.consumeAndSpeakPendingAlert("claude_code", settings);
  // The two replies are the same; the focus of the page alone decides whether the title gets its
  // mark.
  const isLooking = vi.spyOn(document, "hasFocus").mockReturnValue(true);
  await platformVoiceAnnouncer.speakPlatformReply({ ...silent, markdown: "And now?", isAwaited: true });
  expect(document.title).not.toContain("●");
  isLooking.mockReturnValue(false);
  await platformVoiceAnnouncer.speakPlatformReply({ ...silent, markdown: "And now?", isAwaited: true });
  expect(document.title).toContain("●");

  // Another window has it now, and then the owner turns to the program there.
  const signal = { platformId: "platform:claude_code", windowId: "other" };
  // Comes as from another window: this one takes over the alert without a reply of its own, and
  // drops it again when the other reports it cleared.
  sendBroadcast("daravor_platform_persona", { type: "attention_alert", reason: "needs_approval", previewText: "Prices", spokenText: "Heads up — Prices.", ...signal });
  await vi.waitFor(() => expect(alert()).toMatchObject({ previewText: "Prices" }));
  sendBroadcast("daravor_platform_persona", { type: "attention_cleared", ...signal });
  await vi.waitFor(() => expect(alert()).toBeUndefined());
});

/**
 * 30 characters 200 times make 6000, more than even a full reply may have.
 */
const long = "This sentence is one of many. ".repeat(200);
// A string has to match the whole of what is heard; a pattern serves where the text is cut and its
// end or length matters. In the concise row with a blocker, the closing question pushes out the
// second sentence. The block of 250 times "x " has 500 characters, over the limit of 400, so it is
// named instead of read.
it.each<[PlatformSpeechMode, VoiceModeId, boolean, string, string | RegExp]>([
  ["follow_vyra_voice", "concise", false, "One. Two. Three.", "One. Two."],
  ["follow_vyra_voice", "concise", true, "Heads up — Prices. The new ones are in. Shall I delete the old ones?", "Heads up — Prices. Shall I delete the old ones?"],
  ["follow_vyra_voice", "copilot_silent", false, "Done.", ""],
  ["follow_vyra_voice", "copilot_silent", true, long, /^.{150,237}\.\.\. Check the chat window for the full details\.$/],
  ["follow_vyra_voice", "navigator_live", false, "Opening `cart.js`. Then more.", "Opening cart.js."],
  ["follow_vyra_voice", "architect_review", false, long, /\.\.\. Check the plan card in chat for the full details\.$/],
  ["full_reply", "concise", false, "## Result\n\nIt works.", "Result. It works."],
  ["full_reply", "concise", false, "One.\n```js\nlet tea = 1\n```\n| Tea | Price |\n| --- | --- |\n| Green | 4 |", "One. let tea = 1. Tea, Price. Green, 4."],
  ["full_reply", "concise", false, `One.\n\`\`\`\n${"x ".repeat(250)}\n\`\`\`\nTwo.`, "One. (code block omitted) Two."],
  ["smart_skip_code", "concise", false, "One. Two.\n```js\nlet tea = 1\n```\nThree.", "One. Two. Three."],
  ["smart_skip_code", "concise", false, "See [App.tsx](src/App.tsx) and C:\\shop\\src\\cart.js", "See App and cart.js"],
  ["muted", "concise", true, "Help!", ""],
])("of a reply, %s with %s (blocker: %s) lets be heard", (mode, voiceMode, isBlocker, text, expected) => {
  const spoken = reduceToSpeakableText(text, mode, { voiceMode, speechVerbosity: 3, isBlocker });
  if (typeof expected === "string") expect(spoken).toBe(expected);
  else expect(spoken).toMatch(expected);
});

it("says what becomes of a message", () => {
  // The closing IDE is dropped from the name, and the word "fix" chooses the phrase. In the next
  // case "build" stands in a question, which orders nothing, so the general answer comes. In the
  // last, the clipboard decides before the words are looked at.
  expect(buildRelayAcknowledgement("Cursor IDE", "please fix the login bug", "mcp_live_pipe")).toBe("Got it — sending that fix over to Cursor right now.");
  expect(buildRelayAcknowledgement("Cursor", "Why is the build so slow?", "mcp_live_pipe")).toContain("sent that over to Cursor");
  expect(buildRelayAcknowledgement("Cursor", "fix it", "win32_unconfirmed_clipboard")).toContain("copied that to your clipboard");
});

it("brings a message to the program, or onto the clipboard, and says which", async () => {
  const program: BridgeProgram = { id: "p", platform: "cursor", label: "Cursor", addedAt: 1, lastSeenAt: 1, isConnected: true, projectPath: "/shop" };
  const posted = vi.fn<ShellBridge["bridgePostMessage"] & {}>(async () => []);
  // Reassigned further down; the bridge reads it at each call, so the next send sees the new list.
  let programs = [program];
  let tell = (_update: BridgeUpdate) => {};
  setShellBridge({
    bridgeGetState: async () => ({ messages: [{ id: "asked", projectPath: "/tea" } as BridgeUpdate["messages"][number]], programs }),
    bridgePostMessage: posted,
    onBridgeUpdate: (listener) => {
      tell = listener;
      return () => {};
    },
  } as Partial<ShellBridge> as ShellBridge);
  const send = (more = {}) => directPlatformRelay.sendDirectPlatformMessage({ id: "cursor", name: "Cursor", shortName: "Cursor" }, "Fix it", { win32RelayAutoSubmit: false, submitRequested: true, ...more });

  // Not awaited yet, as it stays open for the program's answer: the message has to be posted
  // before the test can report it as taken.
  const sent = send();
  await vi.waitFor(() => expect(posted).toHaveBeenCalledWith(expect.objectContaining({ title: "Fix it", targetPlatform: "cursor", projectPath: "/shop" })));
  // Sends back what was posted, with its own id, since a message is recognised by its id and by a
  // status other than open.
  tell({ messages: [{ ...posted.mock.lastCall?.[0], status: "taken" } as BridgeUpdate["messages"][number]], programs });
  expect(await sent).toMatchObject({ ok: true, verified: true, transport: "mcp_live_pipe" });
  // Of two programs the one with the folder open is chosen, though it comes second. Nobody reports
  // the message as taken this time, so it is sent but not verified.
  programs = [program, { ...program, id: "other", projectPath: "/tea" }];
  expect(await send({ projectPath: "/tea" })).toMatchObject({ ok: true, verified: false });
  expect(posted.mock.lastCall?.[0]).toMatchObject({ projectPath: "/tea", content: "" });
  // No program has this folder, so the first one gets the message, with a note on the project it
  // is about; the title stays the owner's words.
  await send({ projectPath: "/oak" });
  expect(posted.mock.lastCall?.[0]).toMatchObject({ projectPath: "/shop", title: "Fix it", content: expect.stringContaining("the project in /oak") });

  // The question with this id came from /tea, and that outranks the folder passed in, so no note
  // is needed.
  await send({ projectPath: "/oak", inReplyToId: "asked" });
  expect(posted.mock.lastCall?.[0], "an answer belongs to the question's project").toMatchObject({ projectPath: "/tea", content: "", inReplyToId: "asked" });

  programs = [];
  const copy = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValueOnce();
  expect(await send()).toMatchObject({ ok: false, transport: "win32_unconfirmed_clipboard" });
  expect(copy).toHaveBeenCalledWith("Fix it");
  copy.mockRejectedValueOnce(new Error("Not allowed"));
  await expect(send()).rejects.toThrow("isn't connected");
  // Four posts: the first one, to /tea, about /oak, and the answer. The two sends without a
  // program post nothing.
  expect(posted).toHaveBeenCalledTimes(4);
});

it("gives a program its face and the voice that belongs to it, as it does a bot, and changes no bot", async () => {
  const id = "platform:windsurf";
  const { bots } = botManager.getState();
  const { facePresetId: usualFace = "", voiceProfile } = platformPersonaStore.getPersona(id);
  await botManager.updateBotFacePreset(id, "3d_hologram");
  // Just the voice id is passed, yet the engine has to be kokoro afterwards. The persona is read
  // back by its bare name, so both forms of the id lead to it.
  await botManager.updateBotVoiceProfile(id, { kokoroVoiceId: "am_puck" });
  expect(platformPersonaStore.getPersona("windsurf")).toMatchObject({ facePresetId: "3d_hologram", voiceProfile: { engine: "kokoro", kokoroVoiceId: "am_puck" } });
  // Going back to the usual face also replaces the chosen voice by the usual one.
  await botManager.updateBotFacePreset(id, usualFace);
  expect(platformPersonaStore.getPersona(id).voiceProfile).toMatchObject({ engine: "kokoro", kokoroVoiceId: voiceProfile.kokoroVoiceId });
  expect(botManager.getState().bots).toEqual(bots);
});
